// The numbers on the wire, by name.

type Values<Codes> = Codes[keyof Codes]

export const ProductKind = { goods: 1, service: 2 } as const
export type ProductKind = Values<typeof ProductKind>

export const CardKind = {
  count: 1,
  /** Stored value: the member's balance. */
  value: 2,
  duration: 3,
  /** Stored value with a discount of its own. */
  discount: 4,
  boxSet: 5,
  /** Gives a grade. */
  equity: 6,
  /** Counts that any of its items may use. */
  choice: 7,
} as const
export type CardKind = Values<typeof CardKind>

export const cardKindNames: Record<CardKind, string> = {
  1: '次卡',
  2: '储值卡',
  3: '时长卡',
  4: '独立储值卡',
  5: '套盒卡',
  6: '权益卡',
  7: '任选次卡',
}

/** Whether a card gives so many of an item, or as many as one likes. */
export const CountLimit = { counted: 1, endless: 2 } as const
export type CountLimit = Values<typeof CountLimit>

/** How long a card gives its grade: for ever, or for so many days. */
export const GradeTerm = { forever: 1, days: 2 } as const
export type GradeTerm = Values<typeof GradeTerm>

/** What an item costs whoever has a card or a grade: by a rate of its own, or a price of its own. */
export const OwnPriceKind = { rate: 0, price: 1 } as const
export type OwnPriceKind = Values<typeof OwnPriceKind>

/** What a settled bill was. */
export const ConsumptionRecordType = {
  cardSale: 1,
  counts: 2,
  storedValue: 3,
  /** Paid with money. */
  paid: 5,
  repayment: 6,
  exchange: 7,
  /** A card sale whose card was thrown away. */
  voided: 9,
  /** Counts of several members at once. */
  batch: 10,
} as const
export type ConsumptionRecordType = Values<typeof ConsumptionRecordType>

export const CouponType = { fullMinus: 1, gift: 2, discount: 3, specialPrice: 4 } as const
export type CouponType = Values<typeof CouponType>

export const PaymentMethodId = {
  wechat: 1,
  alipay: 2,
  terminal: 3,
  cash: 4,
  arrears: 5,
  other: 6,
  douyin: 7,
  meituan: 8,
  /** The code on the customer's phone. */
  scanned: 10,
} as const
export type PaymentMethodId = Values<typeof PaymentMethodId>

/** One side of a working day: its clock-in, or its clock-out. */
export const AttendanceStatus = {
  waiting: 0,
  normal: 1,
  /** Came late, or left early. */
  late: 2,
  leave: 3,
  absent: 4,
} as const
export type AttendanceStatus = Values<typeof AttendanceStatus>

/** What a bill sold where it sold a card: one of the catalogue, or a top-up. */
export const CardSaleKind = { card: 1, counts: 2, storedValue: 3 } as const
export type CardSaleKind = Values<typeof CardSaleKind>

/** Which of a member's cards pays for what was served. */
export const CardThatPays = {
  /** Any that holds counts, but no box set. */
  counts: 1,
  balance: 2,
  boxSet: 3,
  discount: 4,
} as const
export type CardThatPays = Values<typeof CardThatPays>

/** What a commission rule is for. */
export const CommissionScope = {
  goods: 1,
  service: 2,
  card: 3,
  /** Counts and stored value topped up. */
  counts: 4,
  storedValue: 5,
  typedAmount: 6,
} as const
export type CommissionScope = Values<typeof CommissionScope>

/** What a commission was earned with. */
export const CommissionScene = {
  /** Services, by what paid for them. */
  serviceByCounts: 2,
  serviceByStoredValue: 4,
  serviceByMoney: 6,
  /** A card sold or topped up. */
  card: 3,
  goods: 5,
  typedAmount: 7,
} as const
export type CommissionScene = Values<typeof CommissionScene>

export const sceneNames: Record<CommissionScene, string> = {
  2: '项目服务',
  3: '售卡提成',
  4: '项目服务',
  5: '商品销售',
  6: '项目服务',
  7: '其他消费',
}

/** Whether a card paid for what staff achieved. */
export const AchievementType = { card: 1, money: 2 } as const
export type AchievementType = Values<typeof AchievementType>

/** The achievement that a ladder of stages counts. */
export const LadderKind = { all: 1, cards: 2, services: 3, goods: 4, typedAmounts: 5 } as const
export type LadderKind = Values<typeof LadderKind>

export const PurchaseDocType = { purchase: 1, return: 2 } as const
export type PurchaseDocType = Values<typeof PurchaseDocType>

export const PurchaseDocStatus = { booked: 0, voided: 1 } as const
export type PurchaseDocStatus = Values<typeof PurchaseDocStatus>

/** What changed the debt to a supplier, or was bought from him. */
export const SupplierLedgerKind = { purchase: 1, repayment: 2, return: 3, voidedPurchase: 4, voidedReturn: 5 } as const
export type SupplierLedgerKind = Values<typeof SupplierLedgerKind>

/** A transfer of stock waits until the receiving store takes it in. */
export const TransferStatus = { pending: 0, transferred: 1, voided: 2 } as const
export type TransferStatus = Values<typeof TransferStatus>

/** The trades for which something differs. */
export const IndustryId = { carCare: 1, teaRoom: 6, billiards: 7, education: 10, bathing: 13, laundry: 14, drinks: 21, bakery: 25 } as const
export type IndustryId = Values<typeof IndustryId>

/** The trades that sell goods rather than services. */
export const retailTrades = [18, 19, 20, 21, 22, 23, 24, 25]

/** How the freight of the supply mall's goods is paid. */
export const SupplyFreight = { withOrder: 1, onDelivery: 3 } as const
export type SupplyFreight = Values<typeof SupplyFreight>

/** How far a store's order in the supply mall is. */
export const SupplyOrderStatus = { unpaid: 0, paid: 1, shipped: 2, received: 3 } as const
export type SupplyOrderStatus = Values<typeof SupplyOrderStatus>
