import account from './account/calls'
import expenseItems from './finance/expense-items'
import expenses from './finance/expenses'
import home from './home/calls'
import { mailMembers } from './home/member-mail'
import categories from './items/categories'
import labels from './items/labels'
import products from './items/products'
import units from './items/units'
import mall from './mall/calls'
import members from './members/calls'
import holdings from './members/holdings'
import { expirePoints } from './members/expiry'
import { remind } from './members/warnings'
import type { Handlers } from './platform/calls'
import type { Job } from './platform/schedule'
import { tidy } from './platform/tidy'
import reports from './reports/calls'
import { returnCharges } from './sales/charge'
import checkout from './sales/checkout'
import payment from './sales/payment'
import quotes from './sales/quotes'
import records from './sales/records'
import stash from './sales/stash'
import settings from './settings/calls'
import positions from './staff/jobs'
import earnings from './staff/preview'
import staff from './staff/staff'

/** Every area's calls. */
export const handlers: Handlers = {
  ...account,
  ...categories,
  ...checkout,
  ...earnings,
  ...holdings,
  ...expenseItems,
  ...expenses,
  ...home,
  ...labels,
  ...mall,
  ...members,
  ...payment,
  ...positions,
  ...products,
  ...quotes,
  ...records,
  ...reports,
  ...settings,
  ...staff,
  ...stash,
  ...units,
}

/** Whatever areas do by the clock. */
export const jobs: Job[] = [tidy, mailMembers, returnCharges, expirePoints, remind]
