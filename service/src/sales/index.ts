import type { SalesCalls } from '@velmora/contract/sales/index'
import type { Area } from '../platform/http/calls'
import cardSale from './checkouts/card-sale'
import counts from './checkouts/counts'
import exchange from './checkouts/exchange'
import held from './checkouts/held'
import preview from './checkouts/preview'
import quotes from './checkouts/quotes'
import repayment from './checkouts/repayment'
import storedValue from './checkouts/stored-value'
import walkIn from './checkouts/walk-in'
import records from './records/records'
import { tellUnheard } from './settle/charge'
import giveBack from './settle/give-back'
import payment from './settle/payment'
import refund from './settle/refund'
import voidCard from './settle/void-card'

export default {
  calls: {
    ...cardSale,
    ...counts,
    ...exchange,
    ...giveBack,
    ...held,
    ...payment,
    ...preview,
    ...quotes,
    ...records,
    ...refund,
    ...repayment,
    ...storedValue,
    ...voidCard,
    ...walkIn,
  },
  afterUnheard: [tellUnheard],
} satisfies Area<SalesCalls>
