// What a store withdraws: from its online balance, or of its reward for bringing other merchants.
import type { Call, Id, Money, PageQuery } from '../wire'
import type { LedgerPage } from './online-balance'

export const WithdrawalType = { wechat: 1, bank: 2 } as const
export type WithdrawalType = (typeof WithdrawalType)[keyof typeof WithdrawalType]

/** Below it, money goes to WeChat only. */
export const leastToBank = 200

export interface WithdrawalRow {
  id: Id
  /** 0 waits for review, 2 refused, else done. */
  status: number
  type: WithdrawalType
  money: Money
  /** Of the card that it goes to. */
  bank_number: string
  created_at: string
  /** Why it was refused. */
  reason: string
}

interface Withdraw {
  type: WithdrawalType
  money: Money
}

export interface WithdrawalCalls {
  '/draw': Call<Withdraw>
  '/invite/draw': Call<Withdraw>
  '/drawList': Call<PageQuery, LedgerPage<WithdrawalRow>>
  '/invite/drawList': Call<PageQuery, LedgerPage<WithdrawalRow>>
}
