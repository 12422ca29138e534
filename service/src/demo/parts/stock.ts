// From whom the demo shop buys, what it did with its goods today, and when it wants to be warned. What was delivered before stands in its history.
import { jsonText, type Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { store } from '../../platform/schema'
import { saveTransfer } from '../../stock/transfers'
import type { DemoCall, DemoInside } from '../calls'

/** Name, contact, telephone, address, and what he brings, on which terms. */
const suppliers = [
  ['清源日化', '陈立新', '0571-88120036', '杭州市余杭区良渚路88号', '洗护用品，月结'],
  ['沐妍生物科技', '顾婷', '021-62580917', '上海市闵行区申南路59号', '护肤品，月结'],
  ['彩域美妆', '黄思琪', '020-83651124', '广州市白云区三元里大道23号', '彩妆美甲，现结'],
  ['植觉香氛', '沈一鸣', '0572-8033651', '湖州市德清县莫干山镇', '香薰家居，现结'],
  ['西湖茶仓', '龙国平', '0571-87960212', '杭州市西湖区龙井路12号', '茶饮小食，现结'],
]

export async function fillSuppliers(call: DemoCall) {
  for (const [name, contacts, phone, address, remarks] of suppliers)
    await call('/supplier/post', { name, contacts, phone, address, remarks })
  await call('/store/stock_warn/config', { warn_num: 5, status: 1 })
}

export async function fillStock(call: DemoCall, inside: DemoInside) {
  const { list: rows } = await call('/supplier')
  const from = (name: string) => rows.find(row => row.name === name)!.id
  const { list: goods } = await call('/product', { type: 1, limit: 999 })
  const some = (name: string, number: number) => {
    const { id, cost } = goods.find(row => row.name === name)!
    return { product_id: id, number, cost }
  }
  /** Counted, with so many more than the books say. */
  const countedItem = (name: string, surplus: number) => {
    const { id, stock } = goods.find(row => row.name === name)!
    return { product_id: id, number: stock + surplus }
  }
  const buy = (supplier: string, payment_id: number, products: object[], extra: object = {}) =>
    call('/purchase/post', { type: 1, supplier_id: from(supplier), payment_id, products: jsonText(products), ...extra })

  const masks = [some('玻尿酸补水面膜', 30), some('舒缓修护面膜', 20)]
  await buy('沐妍生物科技', 5, masks, { discount: 20, current_arrears: 1000, remarks: '活动备货' })
  await buy('植觉香氛', 1, [some('薰衣草精油', 10), some('茶树精油', 6)], { other_fees: 15, remarks: '含运费' })
  await buy('西湖茶仓', 4, [some('手工曲奇', 60)], { remarks: '数量录错' })
  const [wrong] = (await call('/purchase', { type: 1, status: 0 })).list
  await call('/purchase/tovoid', { id: wrong!.id })
  await buy('彩域美妆', 1, [some('睫毛滋养液', 2)], { type: 2, remarks: '外盒破损' })

  const counted = [countedItem('纯棉美容巾', -2), countedItem('护手霜', 1)]
  await call('/inventory/post', { preview: 0, remarks: '月度抽盘', products: jsonText(counted) })

  const branch = await inside(async ({ tx, store: head }) => (await tx.select().from(store).where(eq(store.parent_id, head)))[0]!.id)
  const send = (products: { product_id: Id; number: number }[], remarks: string) => ({
    status: 0 as const,
    to_store: branch,
    products,
    remarks,
  })
  await inside(shop => saveTransfer(shop, send([some('卸妆水', 5), some('甲油胶', 12)], '滨江店开架陈列')))
  const [sent] = (await call('/allocation', { status: 0 })).list
  await inside(shop => saveTransfer({ ...shop, store: branch }, { status: 1, id: sent!.id, products: [], to_remarks: '已上架' }))
  // One waits for the branch, and one for this store.
  await inside(shop => saveTransfer(shop, send([some('香薰礼盒', 2)], '会员日礼品')))
  await inside(shop => saveTransfer({ ...shop, store: branch }, { ...send([some('甲油胶', 4)], '多余退回'), to_store: shop.store }))
}
