import type { FinanceCalls } from '@velmora/contract/finance/index'
import type { Area } from '../platform/http/calls'
import { certificateRoutes, removeCertificates } from './certificates'
import expenseItems from './expense-items'
import expenses from './expenses'
import merchantAccount from './merchant-account'
import onlineBalance from './online-balance'
import payoutAccount from './payout-account'
import phoneCredit from './phone-credit'
import { certificate, merchant_account, online_ledger, payout_account, phone_credit, withdrawal } from './schema'
import withdrawals from './withdrawals'

export default {
  calls: {
    ...expenseItems,
    ...expenses,
    ...merchantAccount,
    ...onlineBalance,
    ...payoutAccount,
    ...phoneCredit,
    ...withdrawals,
  },
  jobs: [removeCertificates],
  routes: certificateRoutes,
  keptOnClearing: [online_ledger, payout_account, withdrawal, phone_credit, merchant_account, certificate],
} satisfies Area<FinanceCalls>
