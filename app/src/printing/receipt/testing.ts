import type { ConsumptionRecord } from '@velmora/contract/sales/records'

const none = '0.00'

/** The record of a bill, whose receipt is to be printed. */
export const record = (fields: object = {}) =>
  ({
    user: { name: '王芳', integral: 120 },
    money: '136.00',
    real_collect: none,
    discount: none,
    deposit: none,
    money_reward: none,
    level_radio_price: none,
    vip_discount: none,
    full_minus_discount: none,
    full_minus_info: null,
    cash_back: none,
    use_balance: 0,
    used_card: { yue: { use_money: none, balance: none }, zhekou: [] },
    pay_method: [],
    coupon: [],
    product: [],
    card: null,
    log: [],
    send: [],
    created_at: '2027-01-31 08:30:00',
    ...fields,
  }) as unknown as ConsumptionRecord
