import type { CardSaleCalls } from './card-sale'
import type { CommissionCalls } from './commission'
import type { CountCalls } from './counts'
import type { ExchangeCalls } from './exchange'
import type { GiveBackCalls } from './give-back'
import type { HeldBillCalls } from './held'
import type { PaymentCalls } from './payment'
import type { QuoteCalls } from './quotes'
import type { RecordCalls } from './records'
import type { RefundCalls } from './refund'
import type { RepaymentCalls } from './repayment'
import type { StoredValueCalls } from './stored-value'
import type { VoidCardCalls } from './void-card'
import type { WalkInCalls } from './walk-in'

export interface SalesCalls
  extends
    CardSaleCalls,
    CommissionCalls,
    CountCalls,
    ExchangeCalls,
    GiveBackCalls,
    HeldBillCalls,
    PaymentCalls,
    QuoteCalls,
    RecordCalls,
    RefundCalls,
    RepaymentCalls,
    StoredValueCalls,
    VoidCardCalls,
    WalkInCalls {}
