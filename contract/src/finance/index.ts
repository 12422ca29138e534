import type { ExpenseItemCalls } from './expense-items'
import type { ExpenseCalls } from './expenses'
import type { MerchantAccountCalls } from './merchant-account'
import type { OnlineBalanceCalls } from './online-balance'
import type { PayoutAccountCalls } from './payout-account'
import type { PhoneCreditCalls } from './phone-credit'
import type { WithdrawalCalls } from './withdrawals'

export interface FinanceCalls
  extends ExpenseItemCalls, ExpenseCalls, MerchantAccountCalls, OnlineBalanceCalls, PayoutAccountCalls, PhoneCreditCalls, WithdrawalCalls {}
