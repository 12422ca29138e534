import { CountLimit } from '@velmora/contract/codes'
import type { ProductCalls } from '@velmora/contract/items/products'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import {
  chosenIds,
  code,
  count,
  days,
  filled,
  flag,
  id,
  json,
  maybe,
  money,
  oneOf,
  oneOrTwo,
  optionalId,
  orNull,
  page,
  signedMoney,
  text,
} from '../platform/input'
import { newBarcode } from './barcode'
import { allProductIds, listProducts, productByCode, productInfo } from './catalogue'
import { kind, kindOrBoth } from './kind'
import { deleteProduct, putOnShelf, saveProduct } from './save'

const uuid = text(36, 1)
const pictures = json(z.array(text(500)), [])

const specification = z.object({
  id: maybe(id),
  attr_name: text(200),
  price: maybe(money),
  vip_price: orNull(money),
  cost: money,
  bar_code: text(50),
  integral: count,
  stock: signedMoney,
  old_stock: signedMoney,
})

const item = specification.extend({
  uuid: maybe(uuid),
  type: kind,
  name: text(100, 1, '请输入名称'),
  images: pictures,
  details_images: pictures,
  specs: text(100),
  class_id: optionalId,
  unit_id: optionalId,
  label_group_id: optionalId,
  describe: text(5000),
  sort: orNull(count),
  wx_price_type: flag,
  freight_id: optionalId,
  duration: days,
  after_service: days,
  nursing_cycle: days,
  is_taohe: flag,
  taohe_num: count,
  number_type: maybe(code(CountLimit)),
  job_set: json(z.array(z.object({ job_id: id, money, zd_money: money })), []),
  compute_mode: maybe(oneOrTwo),
  attr_title: text(200),
  shown_attrs: maybe(json(z.array(text(200)), [])),
  attrs: maybe(
    json(z.array(specification.partial().extend({ price: filled(money, '请填写销售价格').optional() })).min(1, '请添加至少一个规格'), []),
  ),
})

const filter = {
  type: kindOrBoth,
  class_id: maybe(id),
  name: text(100).optional(),
}

export default calls<ProductCalls>({
  '/product': {
    input: z.object({
      ...page,
      ...filter,
      mergeAttrs: flag,
      integral: flag,
      shop_on: maybe(flag),
      sell_out: flag,
      sales: flag,
      is_subscribe: maybe(flag),
      order_type: maybe(oneOf(4, 5)),
    }),
    run: listProducts,
  },
  '/product/info': { input: z.union([z.object({ uuid }), z.object({ id })]), run: productInfo },
  '/product/info/code': { input: z.object({ code: text(100) }), run: productByCode },
  '/product/all/id': { run: allProductIds },
  '/product/post': { writes: true, anybody: 'what was sent says which right it takes', input: item.partial(), run: saveProduct },
  '/product/del': { writes: true, right: 'editProduct', input: z.object({ uuid }), run: deleteProduct },
  '/product/barcode': { run: newBarcode },
  '/product/shopon': {
    writes: true,
    right: 'productShelves',
    input: z.object({ ids: json(chosenIds, []), status: flag, is_all: flag, ...filter }),
    run: putOnShelf,
  },
})
