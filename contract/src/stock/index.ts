import type { StockCountCalls } from './counts'
import type { MovementCalls } from './movements'
import type { PurchaseCalls } from './purchases'
import type { StockStatisticsCalls } from './statistics'
import type { SupplierCalls } from './suppliers'
import type { TransferCalls } from './transfers'
import type { StockWarningCalls } from './warnings'

export interface StockCalls
  extends StockCountCalls, MovementCalls, PurchaseCalls, StockStatisticsCalls, SupplierCalls, TransferCalls, StockWarningCalls {}
