// What kinds of receipts there are. Each is made from the record of its bill, so that it says the same when it is printed again.
export const PrintKind = {
  carOrder: 1,
  roomBill: 2,
  deduction: 3,
  /** Paid with money, by a member and by somebody else. */
  member: 4,
  walkIn: 5,
  quick: 6,
  cardSale: 7,
} as const
export type PrintKind = (typeof PrintKind)[keyof typeof PrintKind]

export type PrintMember = { name?: string; integral?: number }
