// What posters say, and where their codes lead.
import type { Id, Money } from '@velmora/contract/wire'

/** Stands for an item without one. */
export const noPicture = '/static/goods/box-rose.svg'

/** What a host wants to advertise: the picture, and the fields of its kind. */
export interface PosterRecord {
  image: string
  name?: string
  price?: Money
  price_activity?: Money
  people_number?: number | string
  price_min?: Money
  help_min?: Money
  help_max?: Money
  /** 2: the largest single cut is shown, not the smallest. */
  display?: number | string
  bargain_id?: Id
  bulk_id?: Id
  seckill_id?: Id
  goods_id?: Id
  uuid?: string
}

export interface Run {
  text: string
  size: number
  colour?: 'red' | 'grey'
  struck?: true
}

interface Kind {
  slogan: string
  /** What the customers' page opens. */
  entry: number
  id: 'bargain_id' | 'bulk_id' | 'seckill_id' | 'goods_id'
  prices(record: PosterRecord): Run[][]
}

const price = (label: string, amount: Money = ''): Run[] => [
  { text: `${label}￥`, size: 30, colour: 'red' },
  { text: amount, size: 52, colour: 'red' },
]
const before = (amount: Money = ''): Run => ({ text: ` ￥${amount}`, size: 30, colour: 'grey', struck: true })

const kinds = {
  BargainGoods: {
    slogan: '关系好不好，一刀见分晓！',
    entry: 11,
    id: 'bargain_id',
    prices: record => [
      [{ text: `最低可砍至：￥${record.price_min}`, size: 30 }],
      price('原价：', record.price),
      [{ text: Number(record.display) === 2 ? `最高一刀：￥${record.help_max}` : `最低一刀：￥${record.help_min}`, size: 30 }],
    ],
  },
  bulkGoods: {
    slogan: '邀请您一起开团！',
    entry: 13,
    id: 'bulk_id',
    prices: record => [
      [...price('成团价：', record.price_activity), before(record.price)],
      [{ text: `${record.people_number}人团`, size: 30 }],
    ],
  },
  secondsKillGoods: {
    slogan: '邀您马上抢！',
    entry: 12,
    id: 'seckill_id',
    prices: record => [[...price('秒杀价：', record.price_activity), before(record.price)]],
  },
  goodsShelves: { slogan: '为您挑选了一个好物！', entry: 9, id: 'goods_id', prices: record => [price('', record.price)] },
} satisfies Record<string, Kind>

export type PosterKind = keyof typeof kinds

export interface Poster {
  /** A goods poster has one; a referral poster is a picture and a code. */
  goods?: { store: string; slogan: string; name: string; prices: Run[][] }
  image: string
  code: string
}

/** Invites customers of a store to one of its goods. */
export function goodsPoster(kind: PosterKind, record: PosterRecord, store: { id: Id | ''; name: string }, service: string): Poster {
  const { slogan, entry, id, prices }: Kind = kinds[kind]
  return {
    goods: { store: store.name || '您的好友', slogan, name: record.name ?? '', prices: prices(record) },
    image: record.image,
    code: `${service}/activity/activity_entrance?type=${entry}&id=${record[id] ?? ''}&storeId=${store.id}&uuid=${record.uuid ?? ''}`,
  }
}

/** Invites other merchants to the app. */
export function referralPoster(image: string, store: Id | '', web: string): Poster {
  return { image, code: `${web}/store-share?storeId=${store}&is_export=0#/` }
}
