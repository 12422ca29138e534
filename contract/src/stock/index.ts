export interface StockCalls {}
