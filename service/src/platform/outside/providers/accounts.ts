// Whose account with which payment provider: that of whoever runs the service is in its settings, those of stores in a file each.
import { readFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import type { MerchantNumbers } from '@velmora/contract/finance/merchant-account'
import type { WaitingReturn } from '@velmora/contract/finance/online-balance'
import { hour } from '@velmora/contract/time'
import { refuse } from '../../shop'
import type { ChargeStatus, Payee, Payment, Phone, Provider } from '../index'
import { parseSettings, provider, type Settings } from './provider'

/** One of which its provider has heard. */
export type KnownPayment = Payment & { provider: Provider; number: string; expires_at: Date }

/** With this key, or this clock, the provider's answers cannot be read: whoever pays would never have paid here. */
export class WrongKey extends Error {}

export const wrongAccount = '收款账户设置有误，暂不能收款，请联系客服'

/** What helps after a refusal, by the providers' names for it. `customers`: nothing is wrong with the account. */
const help: [RegExp, (product: string) => string, customers?: true][] = [
  [/NOT_?ENOUGH|AMOUNT\w*LIMIT|LEVEL_LIMIT|RESTRICTION/, () => '顾客余额不足或超出限额，请换一种付款方式', true],
  [/AUTH_?CODE/, () => '付款码已失效，请顾客刷新后重新扫码', true],
  [/NO_?AUTH|FORBIDDEN|permission/, product => `收款账户未开通“${product}”，请换一种付款方式，并联系客服开通`],
  [/SIGN|APPID|MCH|invalid-/, () => wrongAccount],
]

/** The provider will not take the money, and says why; `product`: what the merchant has to have opened for it. */
export class Declined extends Error {
  readonly advice: string | undefined
  readonly customers: boolean
  constructor(provider: string, reason: string, product: string) {
    super(`${provider} refuses: ${reason}`)
    const [, advice, customers = false] = help.find(([names]) => names.test(reason)) ?? []
    this.advice = advice?.(product)
    this.customers = customers
  }
}

/** An account with a provider. Whatever it does not learn for certain it throws. */
export interface Account {
  /** By which the provider knows it. */
  numbers: MerchantNumbers
  /** Asks about an order that nobody has. Throws `WrongKey` if the answer is signed with another key than the one that we know. */
  tryKey(): Promise<unknown>
  charge(payment: KnownPayment, authCode: string, title: string): Promise<ChargeStatus>
  order(payment: KnownPayment, title: string, phone: Phone): Promise<Record<string, unknown>>
  /** Nothing where the provider knows no such payment. */
  status(payment: KnownPayment): Promise<ChargeStatus | undefined>
  /** Ends what has not been paid; what has been after all goes back. */
  end(payment: KnownPayment): Promise<unknown>
  /** "closed": another attempt needs another number. */
  refund(payment: KnownPayment, number: string): Promise<'returned' | 'open' | 'closed' | WaitingReturn['reason']>
  /** The number of the payment that a notice is about, if the provider has signed it. */
  noticed(headers: Record<string, unknown>, body: string): string | undefined
}

// oxfmt-ignore
const neededSettings = {
  wechat: [
    'ADDRESS', 'WECHAT_PAY_APP', 'WECHAT_PAY_MERCHANT', 'WECHAT_PAY_SERIAL', 'WECHAT_PAY_KEY', 'WECHAT_PAY_SECRET',
    'WECHAT_PAY_PUBLIC_KEY', 'WECHAT_PAY_PUBLIC_KEY_ID',
  ],
  alipay: ['ADDRESS', 'ALIPAY_APP', 'ALIPAY_KEY', 'ALIPAY_PUBLIC_KEY'],
} as const

/** What an account is opened with: its settings, with its keys in place of their files. */
export type AccountConfig<Name extends Provider> = Record<(typeof neededSettings)[Name][number], string> & {
  /** Where the provider tells of payments. */
  notices: string
}

/** Both go by China's clocks, wherever the service stands: YYYY-MM-DDThh:mm:ss. */
export const chinaTime = (time: Date) => new Date(time.getTime() + 8 * hour).toISOString().slice(0, 19)

type Accounts = Record<Provider, () => Promise<Account>>

/** Answers the accounts of whoever is paid. Those of stores are read anew each time: a new one needs no restart. */
export function paymentAccounts(settings: Settings): (payee: Payee) => Promise<Accounts> {
  /** `folder` is where the names of files begin. */
  function open(accountSettings: Settings, folder: string, payee: Payee): Accounts {
    const account = <Name extends Provider>(what: string, name: Name, load: (config: AccountConfig<Name>) => Promise<Account>) =>
      provider(what, accountSettings, [...neededSettings[name]], async (values: Record<string, string>) => {
        const read = async (key: string) => [
          key,
          key.endsWith('_KEY') ? await readFile(resolve(folder, values[key]!), 'utf8') : values[key],
        ]
        const config = Object.fromEntries(await Promise.all(neededSettings[name].map(read)))
        return load({ ...config, notices: `${values.ADDRESS!.replace(/\/+$/, '')}/api/notices/${name}/${payee}` })
      })
    return {
      wechat: account('微信支付', 'wechat', async config => (await import('./wechat-pay')).wechatPay(config, settings.WECHAT_PAY_SERVER)),
      alipay: account('支付宝', 'alipay', async config => (await import('./alipay')).alipay(config, settings.ALIPAY_SERVER)),
    }
  }

  const service = open(settings, '', 0)
  const stores = new Map<Payee, { text: string; accounts: Accounts }>()
  return async payee => {
    if (!payee) return service
    const file = join(settings.STORE_ACCOUNTS ?? '', `${payee}.json`)
    const text = settings.STORE_ACCOUNTS && (await readFile(file, 'utf8').catch(unlessMissing))
    if (!text) refuse('门店的收款账户尚未配置，请联系客服')
    const opened = stores.get(payee)
    if (opened?.text === text) return opened.accounts
    const accounts = open({ ...parseSettings(file, text), ADDRESS: settings.ADDRESS }, dirname(file), payee)
    stores.set(payee, { text, accounts })
    return accounts
  }
}

function unlessMissing(error: NodeJS.ErrnoException) {
  if (error.code !== 'ENOENT') throw error
}
