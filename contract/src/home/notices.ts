import type { SupplyCategory, SupplyGoodsPage } from '../mall/supply'
import type { Call, Flag, Id } from '../wire'

export interface Notice {
  id: Id
  title: string
}

/** A picture that leads to goods of the supply mall (`type` 2) or to a page of its own. */
export interface HomeBanner {
  id: Id
  image: string
  type: number
  goods_id: Id | null
  shop_on: Flag
  /** Shown once after the start, in place of among the banners. */
  open_ad: Flag
}

/** A video that explains a screen. */
export interface Tutorial {
  id: Id
  url: string
  thumbnail: string
  /** Its title. */
  remarks: string
}

export interface NoticeCalls {
  /** How whoever runs the service is reached: a picture, and the account of a messenger. */
  '/setting/app': Call<undefined, { app: { contact_customer: string; tel: string } }>
  /** Those of one screen, or all. */
  '/video': Call<{ type?: string }, { video: Tutorial[] }>
  '/news/index1': Call<
    undefined,
    { new_list: { list: Notice[] }; banner_list: HomeBanner[]; two: SupplyCategory[]; goods_list: SupplyGoodsPage }
  >
  /** The page that a banner leads to, as HTML. */
  '/supplierIndex/bannerInfo': Call<{ id: Id }, { content: string }>
  '/news': Call<undefined, { list: Notice[] }>
  /** The text of a notice, as HTML. */
  '/news/info': Call<{ id: Id }, { info: { content: string } }>
}
