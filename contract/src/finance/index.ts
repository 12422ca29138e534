import type { ExpenseItemCalls } from './expense-items'
import type { ExpenseCalls } from './expenses'

export interface FinanceCalls extends ExpenseItemCalls, ExpenseCalls {}
