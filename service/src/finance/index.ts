import type { FinanceCalls } from '@velmora/contract/finance/index'
import type { Area } from '../platform/http/calls'
import expenseItems from './expense-items'
import expenses from './expenses'

export default {
  calls: {
    ...expenseItems,
    ...expenses,
  },
} satisfies Area<FinanceCalls>
