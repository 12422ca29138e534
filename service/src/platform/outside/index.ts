// The one door to everybody who is not a shop: message senders, payment providers, reviewers.
import type { BankBranch, MerchantNumbers, Region, Trade, VerificationCodes } from '@velmora/contract/finance/merchant-account'
import type { Bank } from '@velmora/contract/finance/payout-account'
import type { Id } from '@velmora/contract/wire'
import type { FastifyInstance } from 'fastify'
import type { Service } from '../http/http'
import type { payment } from './schema'
import type { Template } from './texts'

export interface Message {
  kind: 'sms' | 'wechat' | 'mail' | 'push'
  /** A phone number, somebody's `openid`, a mail address or a push registration. */
  to: string
  text: string
  /** Which of our texts it is: providers send no others. Without it a store has written it. */
  template?: Template
  /** Under whose name an SMS goes out; without it under the service's own. */
  signature?: string
  /** The number under which the SMS provider has approved what a store wrote. */
  approved?: string
  /** Ours: a message that is sent again arrives once. */
  reference?: string
  /** When it was tried before: it may have gone out all the same. */
  tried?: Date
  /** The code that an SMS carries. */
  code?: string
  /** What a push message hands to the app. */
  extras?: { event: string; data: Record<string, unknown> }
  /** The figure that a push message leaves on the app's icon. */
  badge?: number
  attachment?: { name: string; content: Buffer }
}

export type ChargeStatus = 'waiting' | 'paid' | 'refused' | 'returned'

export interface Verdict {
  /** "unsigned": a contract waits for the signature. */
  status: 'waiting' | 'unsigned' | 'approved' | 'refused'
  reason: string
  /** Where the contract is signed. */
  link: string
  /** What was approved, where that is for the others to say. */
  granted: string
}

/** The providers whose own apps take payments. */
export type Provider = 'wechat' | 'alipay'

/** A store that has an account of its own with the providers; 0: whoever runs the service. */
export type Payee = Id

/** From where somebody pays: providers want his whole address, and open in another way from our app than from a browser. */
export interface Phone {
  address: string
  app: boolean
}

export type Payment = typeof payment.$inferSelect

/** `advice`: what helps after a refusal, for whoever stands at the counter. */
export interface Charged {
  status: ChargeStatus
  advice?: string
}

/** What an SMS provider wants to know of a text that it is to approve. */
export interface SmsTerms {
  signature: string
  promotes: boolean
  /** What it is for. */
  remark: string
}

export interface Outside {
  /** Nobody real is there: a tester plays them all. */
  played: boolean
  /** Under which SMS go out that are no store's own: they are counted with it. */
  signature: string
  /** Refuses as "undeliverable" what is not worth another try. */
  send(message: Message): Promise<void>
  /** The same payment never charges twice. */
  payment: {
    /** Collects from the code on a customer's phone, which shows him the title beside the amount. */
    charge(payment: Payment, authCode: string, title: string): Promise<Charged>
    /** Prepares a payment in the provider's app; the phone hands the answer over unread. */
    order(payment: Payment, title: string, phone?: Phone): Promise<Record<string, unknown>>
    status(payment: Id): Promise<ChargeStatus>
    /** Gives everything back, or ends a charge that waits. */
    giveBack(payment: Id): Promise<ChargeStatus>
  }
  /** Where providers tell of their own accord what has happened. */
  routes?(http: FastifyInstance, service: Service): void
  /** Where a printer answers that stands in for one at the store's counter. */
  printer?(store: Id): Promise<string>
  review: {
    /** With `sms` it is a text that stores want to send: their provider decides on it, and grants the number that it is sent by. */
    submit(reference: string, kind: string, text: string, sms?: SmsTerms): Promise<void>
    /** It is asked anew: nobody need decide on what it said before. */
    withdraw(reference: string): Promise<void>
    verdict(reference: string): Promise<Verdict>
  }
  /** The provider with whom a store opens an account of its own. */
  merchants: {
    banks(): Promise<Bank[]>
    branches(name: string): Promise<BankBranch[]>
    trades(): Promise<Trade[]>
    regions(): Promise<Region[]>
    /** What it calls a store whose account is open, and the codes that prove its owner to the wallets. */
    numbers(store: Id): Promise<{ numbers: MerchantNumbers[]; codes: VerificationCodes[] }>
  }
  /** Whose WeChat account an authorisation code is from. */
  wechat(code: string): Promise<{ openid: string; nickname: string; avatar: string } | undefined>
}
