import type { FinanceCalls } from '@velmora/contract/finance/index'
import { sql } from 'drizzle-orm'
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

/** A closed account takes them along. */
const whileOpen = (from: typeof payout_account | typeof merchant_account) => ({
  from,
  where: sql`${from.store_id} in (select id from store where deleted_at is null)`,
})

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
  keptOnClearing: [online_ledger, withdrawal, phone_credit, certificate, ...[payout_account, merchant_account].map(whileOpen)],
} satisfies Area<FinanceCalls>
