// How each checkout takes its money: one row for each.

export interface Rules {
  /**
   * Where the cashier says how a bill is paid: on a sheet, with the first method marked where one is required, or with none; or on the bill itself.
   * `named`: he says it of every bill, and that it stays owing is one of the methods.
   */
  methods: 'marked' | 'unmarked' | 'onBill' | 'named'
  /** The code on the customer's phone is one of the methods. */
  scans: boolean
  /** Where none is required, the cashier is asked all the same: always, or how the rest is paid when a part stays owing. He may go on without. */
  asks: 'always' | 'owing' | 'never'
  /** As nobody asks how the rest is paid, all stays owing or nothing. */
  owesAll: boolean
  /** The member's cards pay, and he agrees first. */
  byCard: boolean
  /** What is said of a debt that is larger than the bill, and to whoever scans although nothing else is left to pay. */
  tooMuch: string
  nothingLeft: string
}

const usual: Rules = {
  methods: 'marked',
  scans: true,
  asks: 'never',
  owesAll: false,
  byCard: false,
  tooMuch: '请重新输入小于等于欠款金额',
  nothingLeft: '欠款金额大于等于实收金额 不能扫码收款',
}
const cardSale: Rules = { ...usual, asks: 'owing', tooMuch: '欠款金额不得大于应付金额' }

export const checkouts = {
  count: { ...usual, byCard: true },
  stored: { ...usual, byCard: true, nothingLeft: '无需扫码支付' },
  walkin: usual,
  /** Of a member who pays without a card. */
  member: { ...usual, owesAll: true },
  /** Of an amount without items. There is a button of its own for the customer's phone. */
  quick: { ...usual, methods: 'onBill', scans: false },
  /** Of a few items, in the older way. */
  short: { ...usual, methods: 'named' },
  /** Of a room, of hand cards or of a car. */
  order: { ...usual, methods: 'unmarked', asks: 'owing', byCard: true },
  laundry: { ...usual, byCard: true },
  card: cardSale,
  topUp: { ...cardSale, asks: 'never' },
  /** A card, and nothing else. */
  cardOnly: { ...cardSale, asks: 'always' },
  repayment: { ...usual, scans: false },
} satisfies Record<string, Rules>

export type Checkout = keyof typeof checkouts
