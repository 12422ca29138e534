import type { FinanceCalls } from '@velmora/contract/finance/index'
import type { Area } from '../platform/http/calls'
import { certificateRoutes, removeCertificates } from './certificates'
import expenseItems from './expense-items'
import expenses from './expenses'
import merchantAccount from './merchant-account'
import onlineBalance from './online-balance'
import payoutAccount from './payout-account'
import phoneCredit from './phone-credit'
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
} satisfies Area<FinanceCalls>
