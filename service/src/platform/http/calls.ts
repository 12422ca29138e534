import type { Right } from '@velmora/contract/rights'
import type { Call, Id, JsonText } from '@velmora/contract/wire'
import type { FastifyInstance } from 'fastify'
import type { ZodType } from 'zod'
import type { Tx } from '../database/database'
import type { Act } from '../outside/acts'
import type { Job } from '../schedule'
import type { AreaHooks, Desk, SignedIn, Steps } from '../shop'
import type { Service } from './http'

/** What was sent, with its JSON texts read. */
export type Read<Sent> = Sent extends object
  ? { [K in keyof Sent]: Sent[K] extends JsonText<infer T> | undefined ? T | Extract<Sent[K], undefined> : Sent[K] }
  : Sent

interface Terms {
  /** The right that the call needs, or any one of several. */
  right?: Right | Right[]
  /** Only the store's administrator may call it. */
  admin?: true
  /** Why a call that writes needs neither. */
  anybody?: string
  /** The call changes something: it may write, and a repeated post with the same key gets the first reply. */
  writes?: true
  /** What is written when a post with a used key is refused: it may have collected money in vain. */
  whenRefused?(tx: Tx, sent: never, admin: Id): Promise<unknown>
  /** How often one address may call it within ten minutes, for those who have not signed in. */
  tries?: number
}

type Answer<Data> = Promise<Data> | Data

/** The reply's `msg`, where a screen shows it. */
type DoneText<Data> = string | ((data: Data) => string)

type Handler<Sent, Data> = Terms & { done?: DoneText<Data> } & ([Sent] extends [undefined]
    ? { input?: undefined }
    : { input: ZodType<Read<Sent>> }) &
  (
    | { open?: undefined; steps?: undefined; run(shop: SignedIn, sent: Read<Sent>): Answer<Data> }
    /** Several transactions, because the outside world is asked between them. It may be run again under the same `key`. */
    | { open?: undefined; run?: undefined; steps(steps: Steps, sent: Read<Sent>): Answer<Data> }
    /** Answered before sign-in too. */
    | { open: true; steps?: undefined; run(desk: Desk, sent: Read<Sent>): Answer<Data> }
    | { open: true; run?: undefined; steps(steps: Steps<Desk>, sent: Read<Sent>): Answer<Data> }
  )

type HandlerOf<C> = C extends Call<infer Sent, infer Data> ? Handler<Sent, Data> : never

export interface AnyHandler extends Terms {
  done?: DoneText<never>
  input?: ZodType
  open?: true
  run?(shop: never, sent: unknown): unknown
  steps?(steps: never, sent: unknown): unknown
}

/** The handlers of all calls of a contract: one that is missing does not compile. */
export type Answers<C> = { [Path in keyof C]: AnyHandler }

/** Holds a feature's handlers to what the contract says of its calls. */
export function calls<C>(handlers: { [Path in keyof C]: HandlerOf<C[Path]> }): Answers<C> {
  return handlers as Answers<C>
}

/** What an area adds to the service. */
export interface Area<C> {
  calls: Answers<C>
  /** What it does by the clock. */
  jobs?: Job[]
  /** What customers, the platform and providers do there, for testers. */
  acts?: Act[]
  /** What is no JSON call: files that come and go. */
  routes?(http: FastifyInstance, service: Service): void
  /** What it does about the bills of others, once one has been settled or taken back. */
  afterSale?: AreaHooks['afterSale']
  beforeRefund?: AreaHooks['beforeRefund']
  afterRefund?: AreaHooks['afterRefund']
  /** What it does once a member has a referrer. */
  afterReferral?: AreaHooks['afterReferral']
  /** What it knows by the plate of a vehicle. */
  afterPlateChange?: AreaHooks['afterPlateChange']
  /** What it says of a payment without a bill. */
  afterUnheard?: AreaHooks['afterUnheard']
  /** What it learns from what goods were bought for. */
  afterPurchase?: AreaHooks['afterPurchase']
  /** The mall's orders that it holds back until enough customers have paid. */
  heldOrders?: AreaHooks['heldOrders']
  /** What it keeps when a store is emptied. */
  keptOnClearing?: AreaHooks['keptOnClearing']
  /** What its members own. */
  memberOwned?: AreaHooks['memberOwned']
}
