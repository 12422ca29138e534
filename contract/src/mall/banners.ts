// The pictures at the top of the online mall.
import type { Call, Id, WholeList } from '../wire'

/** Where a tap on one leads. */
export const MallBannerType = { goods: 0, groupBuy: 1, seckill: 2, bargain: 3, poster: 4 } as const
export type MallBannerType = (typeof MallBannerType)[keyof typeof MallBannerType]

export interface MallBanner {
  id: Id
  image: string
  type: MallBannerType
  /** Of `goods`. */
  item_id: Id | null
  product: { name: string } | null
  /** Of `poster`: a long picture. */
  content: string
}

export interface BannerCalls {
  '/banner/all': Call<undefined, WholeList<MallBanner>>
  '/banner/info': Call<{ id: Id }, { info: MallBanner }>
  '/banner/post': Call<{ id?: Id; image: string; type: MallBannerType; item_id?: Id; content?: string }>
  '/banner/del': Call<{ id: Id }>
}
