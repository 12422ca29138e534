// Where a store's money is paid out to.
import type { Call, Flag, Maker } from '../wire'

export interface Bank {
  code: string
  name: string
}

/** The store's bank card: its holder, the bank's code, the branch and the number. */
export interface WithdrawalBankCard {
  bank_name: string
  bank_code: string
  bank: string
  bank_number: string
}

/** Told only to those who may change it: the card with the right "account", WeChat to the administrator. */
export interface PayoutAccount extends WithdrawalBankCard {
  /** Who named the card, so that the owner sees whether it was he. */
  card_by: Maker | null
  /** Empty while no WeChat account is bound. */
  wx_openid: string
  wx_avatar: string
  wx_nickname: string
  /** 1: a typed name stands for signing in with WeChat, as with the sandbox. */
  wx_typed: Flag
}

export interface PayoutAccountCalls {
  '/bank': Call<undefined, Bank[]>
  '/bindBank': Call<WithdrawalBankCard>
  /** With the code by which WeChat's app says who agreed. */
  '/bindWechat': Call<{ code: string }>
}
