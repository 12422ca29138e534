// The supply mall, and what the demo shop has ordered there for itself.
import { SupplyFreight, SupplyOrderStatus } from '@velmora/contract/codes'
import { jsonText } from '@velmora/contract/wire'
import { desc, eq } from 'drizzle-orm'
import { home_banner } from '../../home/schema'
import { supply_category, supply_goods, supply_order, supply_sku } from '../../mall/schema'
import type { Shop } from '../../platform/shop'
import { daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'
import { dice } from '../dice'

type Goods = [name: string, title: string, price: string, picture: string, more?: Partial<typeof supply_goods.$inferInsert>]

const supplies: Record<string, Goods[]> = {
  院线护肤: [
    [
      '玻尿酸补水面膜粉',
      '袋装调和，1kg 可做 30 次',
      '128.00',
      'mask-blue',
      {
        brand: '澄肌',
        spu: [
          { name: '功效', item: '补水,提亮,舒缓' },
          { name: '规格', item: '500g,1kg' },
        ],
      },
    ],
    ['舒敏修护精华 100ml', '敏感肌适用，院线装', '168.00', 'dropper-green', { brand: '澄肌' }],
    ['积雪草舒缓霜 500g', '大罐装，护理收尾用', '139.00', 'jar-rose', { brand: '澄肌' }],
    ['薰衣草单方精油 50ml', '助眠放松，SPA 常备', '98.00', 'dropper-plum'],
    ['软膜专用调膜碗套装', '硅胶碗、刮刀、量杯', '25.80', 'bowl', { freight: '6.00' }],
    ['黄金胶原面膜 10 片', '开口装，门店专供', '158.00', 'mask-gold'],
  ],
  美发用品: [
    ['氨基酸洗发水 5L', '洗头床加量装', '118.00', 'pump-green', { brand: '沐森', freight: '12.00' }],
    ['负离子吹风机 2200W', '大风量，低噪音，两年保修', '399.00', 'dryer'],
    ['专业平剪 6 寸', '日本钢材，含皮套', '268.00', 'scissors'],
    ['防静电裁剪梳 12 把', '耐高温碳纤维', '59.00', 'comb'],
    [
      '染膏 100ml',
      '遮盖白发，低氨配方',
      '32.00',
      'tube-sand',
      { brand: '沐森', spu: [{ name: '颜色', item: '自然棕,亚麻棕,冷茶棕,蓝黑' }] },
    ],
  ],
  一次性耗材: [
    ['纯棉洗脸巾 100 抽 × 10', '加厚珍珠纹', '79.00', 'towel'],
    ['美容院毛巾 35×75 30 条', '吸水不掉毛，可烫印店名', '186.00', 'towel'],
    ['免洗消毒喷雾 500ml × 6', '器具台面都能用', '88.00', 'spray-green', { freight: '8.00' }],
    ['面部清洁海绵 200 片', '压缩装，遇水展开', '45.00', 'box-rose'],
  ],
  待客用品: [
    ['玫瑰花茶 独立茶包 50 袋', '到店第一杯', '68.00', 'tea-rose'],
    ['桂圆红枣茶 50 袋', '护理后暖身', '72.00', 'tea-gold'],
    ['会员礼盒 空盒 20 个', '烫金，含手提袋', '160.00', 'box-gold'],
    ['热石理疗石 18 颗', '天然玄武岩，配加热包', '328.00', 'stones', { freight_type: SupplyFreight.onDelivery }],
  ],
}

/** The rest of the combinations cost the same as the goods; this one is not made. */
const prices: Record<string, string> = { '补水,500g': '72.00', '提亮,500g': '79.00', '提亮,1kg': '139.00', '舒缓,500g': '72.00' }
const notMade = '舒缓,1kg'

const combinations = (spu: { item: string }[]) =>
  spu
    .reduce<string[][]>((all, { item }) => all.flatMap(one => item.split(',').map(value => [...one, value])), [[]])
    .map(one => one.join(','))

async function stockMall({ tx }: Shop) {
  const { upTo } = dice(35)
  for (const [sort, [name, goods]] of Object.entries(supplies).entries()) {
    const [category] = await tx.insert(supply_category).values({ name, sort }).returning()
    const rows = goods.map(([name, title, price, picture, more], index) => ({
      category_id: category!.id,
      name,
      title,
      price,
      sort: index,
      sold: upTo(900),
      code: `GY${sort + 1}${String(index + 1).padStart(3, '0')}`,
      image: `/static/goods/${picture}.svg`,
      images: `/static/goods/${picture}.svg,/static/goods/${goods[(index + 1) % goods.length]![3]}.svg`,
      content: `<p>${title}。</p><ul><li>门店专供，整箱发货</li><li>48 小时内发出</li><li>到货破损，拍照即补</li></ul>`,
      ...more,
    }))
    const made = await tx.insert(supply_goods).values(rows).returning()
    const skus = made.flatMap(({ id: goods_id, spu, price }) =>
      combinations(spu).map(name => ({ goods_id, name, price: (spu.length && prices[name]) || price })),
    )
    await tx.insert(supply_sku).values(skus.filter(({ name }) => name !== notMade))
  }
  const [shown] = await tx.select().from(supply_goods).orderBy(desc(supply_goods.price)).limit(1)
  await tx.insert(home_banner).values({ image: '/static/service/banner-supplies.svg', type: 2, goods_id: shown!.id, sort: 1 })
}

const home = { name: '林悦', mobile: '13800000001', province: '浙江省', city: '杭州市', area: '滨江区' }

/** Days ago, how far it is, and what was ordered. */
const orders: [number, SupplyOrderStatus, Record<string, number>][] = [
  [46, SupplyOrderStatus.received, { 美容院毛巾: 2, 染膏: 6 }],
  [5, SupplyOrderStatus.shipped, { 氨基酸洗发水: 2 }],
  [2, SupplyOrderStatus.paid, { 玻尿酸补水面膜粉: 3, 调膜碗: 4 }],
  [1, SupplyOrderStatus.unpaid, { 玫瑰花茶: 5 }],
]

export async function fillSupplies(call: DemoCall, inside: DemoInside) {
  await inside(stockMall)
  await call('/storeAddress/post', { ...home, address: '西兴街道滨康路 101 号仓库', is_default: 0 })
  await call('/storeAddress/post', { ...home, address: '江南大道 588 号 1 层 悦容美容养生馆', is_default: 1 })
  const [address] = (await call('/storeAddress/list')).data

  const line = async (keyword: string, number: number) => {
    const [found] = (await call('/supplierIndex/goodsList', { keyword })).data
    const { id, sku } = await call('/supplierIndex/goodsDetail', { id: found!.id })
    return { id, sku_id: sku[0]!.id, number }
  }
  for (const [days, status, wanted] of orders) {
    const goods = jsonText(await Promise.all(Object.entries(wanted).map(([name, number]) => line(name, number))))
    const { id } = await call('/supplierOrder/createOrder', { goods, address_id: address!.id, remark: '工作日送货' })
    await inside(({ tx, now }) => {
      const at = (later: number) => daysAgo(now(), days - later, 10 * 60)
      const paid = status !== SupplyOrderStatus.unpaid && { pay_time: at(0), pay_price: supply_order.total_price }
      const sent = status >= SupplyOrderStatus.shipped && { express_time: at(1) }
      return tx
        .update(supply_order)
        .set({ status, created_at: at(0), ...paid, ...sent })
        .where(eq(supply_order.id, id))
    })
  }
  for (const [name, number] of Object.entries({ 洗脸巾: 4, 消毒喷雾: 2, 热石: 1 })) {
    const { id: goods_id, ...goods } = await line(name, number)
    await call('/supplierCart/add', { goods_id, ...goods })
  }
}
