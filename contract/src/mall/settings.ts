// How a store's online mall sells, and what it shows.
import type { CardType } from '../cards/types'
import type { Call, Flag } from '../wire'

export interface MallTradeSettings {
  /** Members may buy cards, and which. */
  self_open_card: Flag
  cards: 'all' | Pick<CardType, 'id'>[]
  use_balance: Flag
  level_discount: Flag
  can_refund: Flag
  show_cat: Flag
  cost_display: Flag
  /** Goods are sent unless the customer says otherwise. */
  send_express: Flag
  order_expire_switch: Flag
  /** After how many days nobody has fetched an order; empty or 0: never. */
  order_expire_days: string
  /** Days after which a shipped order counts as received. */
  automatic_receipt: string
}

export const displaySwitches = {
  show_cat: '显示商品分类',
  banner: '显示首页轮播',
  choujiang: '显示抽奖活动',
  jifen: '显示积分商城',
  tuiguang: '显示推广返佣',
  yuyue: '显示线上预约',
  banka: '显示自助办卡',
  tuangou: '显示团购专区',
  miaosha: '显示秒杀专区',
  kanjia: '显示砍价专区',
  youhuiquan: '显示优惠券模块',
} as const

export type MallDisplaySwitches = Record<keyof typeof displaySwitches, Flag>

export interface MallProfile {
  name: string
  province: string
  address: string
  customer_service: string
  notice: string
}

export const receiptDays = ['7', '10', '15', '20', '25', '30'] as const

/** Settings that are saved one by one. */
export interface MallSingles {
  automatic_receipt: string
  /** 1: stock goes when an order is paid; 2: when it is placed. */
  stock_type: '1' | '2'
}

export interface MallSettingCalls {
  '/setting/getTrade': Call<undefined, MallTradeSettings>
  /** `card_ids`: "all", or ids joined by ",". */
  '/setting/setTrade': Call<
    Partial<Omit<MallTradeSettings, 'cards' | 'order_expire_days' | 'automatic_receipt'>> & {
      order_expire_days?: number
      card_ids?: string
    }
  >
  '/setting/getWxConfig': Call<undefined, MallDisplaySwitches>
  '/setting/setWxConfig': Call<Partial<MallDisplaySwitches>>
  '/shop/get': Call<undefined, { data: MallProfile & MallSingles }>
  '/shop/set': Call<Partial<MallProfile>>
  '/shop/set/one': Call<{ [Field in keyof MallSingles]: { field: Field; value: MallSingles[Field] } }[keyof MallSingles]>
}
