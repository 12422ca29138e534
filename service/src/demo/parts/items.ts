// What the demo shop sells.
import type { SpecForm } from '@velmora/contract/items/products'
import { jsonText } from '@velmora/contract/wire'
import { and, eq, isNull } from 'drizzle-orm'
import { ean13 } from '../../items/barcode'
import { product } from '../../items/schema'
import type { Shop } from '../../platform/shop'
import { moveStock } from '../../stock/ledger'
import { firstDay } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'

/** Name, price, what members pay (0: the same), minutes, cost, picture. */
const services: Record<string, [string, number, number, number, number, string][]> = {
  美发造型: [
    ['精剪设计', 68, 58, 45, 5, 'scissors'],
    ['洗剪吹', 88, 78, 60, 8, 'dryer'],
    ['洗吹造型', 38, 0, 30, 5, 'dryer'],
    ['烫发·冷烫', 398, 358, 150, 60, 'curl'],
    ['烫发·数码烫', 598, 528, 180, 95, 'curl'],
    ['染发·单色', 368, 328, 120, 70, 'bowl'],
    ['染发·挑染', 568, 498, 180, 110, 'bowl'],
    ['头皮深层护理', 168, 148, 50, 25, 'hair'],
    ['角蛋白修护', 298, 268, 70, 55, 'hair'],
  ],
  面部护理: [
    ['基础清洁补水', 128, 108, 60, 18, 'face'],
    ['深层清洁小气泡', 198, 168, 60, 22, 'face'],
    ['玻尿酸补水导入', 298, 258, 75, 48, 'face-gold'],
    ['舒敏修护护理', 268, 238, 70, 42, 'face'],
    ['胶原紧致提升', 498, 438, 90, 90, 'face-gold'],
    ['眼部抗皱护理', 168, 148, 40, 25, 'lash'],
    ['黄金面膜护理', 388, 338, 80, 68, 'face-gold'],
  ],
  身体养护: [
    ['肩颈舒缓', 158, 138, 45, 15, 'body'],
    ['全身精油SPA', 398, 348, 90, 45, 'lotus'],
    ['热石理疗', 328, 288, 80, 30, 'stones'],
    ['背部刮痧拔罐', 128, 108, 40, 10, 'body-gold'],
    ['经络疏通', 268, 238, 60, 20, 'body'],
    ['腹部暖宫护理', 298, 258, 60, 32, 'body-gold'],
    ['足部养生按摩', 118, 98, 60, 10, 'foot'],
  ],
  美甲美睫: [
    ['纯色美甲', 98, 88, 60, 12, 'nail'],
    ['法式美甲', 138, 118, 75, 15, 'nail'],
    ['手绘款式美甲', 198, 178, 100, 20, 'nail'],
    ['卸甲护理', 38, 0, 25, 5, 'nail'],
    ['自然款嫁接睫毛', 168, 148, 75, 20, 'lash'],
    ['浓密款嫁接睫毛', 228, 198, 90, 28, 'lash'],
    ['睫毛烫翘', 98, 88, 45, 12, 'lash'],
    ['眉形设计修眉', 28, 0, 15, 2, 'lash'],
  ],
}

/** Days after which a customer is asked how he is, and those until he should come again. */
const care: Record<string, [number, number]> = {
  烫发·数码烫: [5, 90],
  染发·单色: [5, 45],
  玻尿酸补水导入: [2, 28],
  舒敏修护护理: [3, 21],
  胶原紧致提升: [3, 30],
  自然款嫁接睫毛: [2, 25],
}

interface Goods {
  /** Price, cost and stock of each specification, by its values. */
  of?: { title: string; rows: [string, number, number, number][] }
  points?: number
  labels?: string
}

/** Name, unit, price, cost, stock, picture. */
const goods: Record<string, [string, string, number, number, number, string, Goods?][]> = {
  洗护用品: [
    [
      '氨基酸洗发水',
      '瓶',
      88,
      32,
      0,
      'pump-green',
      {
        of: {
          title: '功效,容量',
          rows: [
            ['控油-300ml', 88, 32, 24],
            ['控油-500ml', 128, 46, 16],
            ['柔顺-300ml', 88, 32, 30],
            ['柔顺-500ml', 128, 46, 12],
          ],
        },
      },
    ],
    ['修护护发素', '瓶', 78, 28, 26, 'pump-rose'],
    ['头皮舒缓精华', '瓶', 168, 62, 14, 'dropper-green'],
    ['摩洛哥护发精油', '瓶', 138, 48, 20, 'dropper-gold', { points: 1380 }],
    ['蒸汽发膜', '盒', 98, 35, 18, 'jar-rose'],
    ['免洗护发喷雾', '瓶', 68, 22, 22, 'spray-rose'],
    [
      '香氛沐浴露',
      '瓶',
      79,
      26,
      0,
      'pump-blue',
      {
        of: {
          title: '香型',
          rows: [
            ['白茶', 79, 26, 15],
            ['玫瑰', 79, 26, 18],
            ['雪松', 79, 26, 9],
          ],
        },
      },
    ],
    ['山羊奶身体乳', '瓶', 89, 30, 21, 'pump-rose'],
    ['磨砂膏', '罐', 69, 24, 13, 'jar-gold'],
    ['防静电檀木梳', '把', 58, 20, 16, 'comb', { points: 580 }],
  ],
  护肤品: [
    ['玻尿酸补水面膜', '盒', 99, 36, 60, 'mask-blue', { points: 990 }],
    ['舒缓修护面膜', '盒', 119, 42, 45, 'mask-green'],
    ['黄金胶原面膜', '盒', 168, 60, 28, 'mask-gold'],
    ['氨基酸洁面乳', '支', 78, 26, 32, 'tube-blue'],
    ['玫瑰纯露喷雾', '瓶', 88, 30, 25, 'spray-rose'],
    ['烟酰胺精华液', '瓶', 198, 72, 18, 'dropper-plum'],
    ['视黄醇抗皱精华', '瓶', 328, 120, 10, 'dropper-gold'],
    [
      '水光保湿面霜',
      '瓶',
      218,
      80,
      0,
      'jar-blue',
      {
        of: {
          title: '规格',
          rows: [
            ['30g', 128, 46, 20],
            ['50g', 218, 80, 15],
          ],
        },
      },
    ],
    ['多肽眼霜', '支', 238, 88, 12, 'tube-sand'],
    ['清透防晒乳SPF50', '支', 128, 45, 36, 'tube-blue'],
    ['护手霜', '支', 39, 12, 50, 'tube-rose', { points: 390 }],
    ['面部护理套盒', '盒', 1280, 420, 8, 'box-rose'],
  ],
  彩妆美甲: [
    [
      '丝绒口红',
      '支',
      129,
      45,
      0,
      'lipstick',
      {
        of: {
          title: '色号',
          rows: [
            ['正红', 129, 45, 12],
            ['豆沙', 129, 45, 20],
            ['枫叶', 129, 45, 9],
            ['烂番茄', 129, 45, 4],
          ],
        },
      },
    ],
    [
      '持妆气垫粉底',
      '盒',
      189,
      68,
      0,
      'jar-rose',
      {
        of: {
          title: '色号',
          rows: [
            ['亮肤色', 189, 68, 11],
            ['自然色', 189, 68, 14],
          ],
        },
      },
    ],
    ['甲油胶', '瓶', 35, 9, 80, 'nail'],
    ['指缘营养油', '支', 29, 8, 34, 'dropper-plum'],
    ['睫毛滋养液', '支', 98, 34, 17, 'tube-rose'],
    ['卸妆水', '瓶', 69, 22, 23, 'spray-green'],
  ],
  香薰家居: [
    ['薰衣草精油', '瓶', 158, 55, 15, 'dropper-plum'],
    ['茶树精油', '瓶', 128, 44, 13, 'dropper-green'],
    ['香薰礼盒', '盒', 268, 98, 9, 'box-gold', { points: 2680 }],
    ['纯棉美容巾', '条', 25, 7, 120, 'towel'],
    ['真丝发帽', '个', 68, 24, 3, 'towel'],
    ['艾草足浴包', '盒', 49, 15, 42, 'foot'],
    ['热石养生套装', '套', 198, 76, 5, 'stones'],
  ],
  茶饮小食: [
    [
      '桂花乌龙茶',
      '杯',
      18,
      4,
      0,
      'tea-gold',
      {
        labels: '茶饮',
        of: {
          title: '杯型',
          rows: [
            ['中杯', 18, 4, 60],
            ['大杯', 22, 5, 40],
          ],
        },
      },
    ],
    ['玫瑰红枣茶', '杯', 22, 5, 100, 'tea-rose', { labels: '茶饮' }],
    ['陈皮普洱', '杯', 20, 5, 100, 'tea-gold', { labels: '茶饮' }],
    ['银耳羹', '碗', 26, 8, 20, 'tea-rose'],
    ['手工曲奇', '盒', 36, 12, 24, 'box-gold'],
  ],
}

export async function fillItems(call: DemoCall, inside: DemoInside) {
  const names = [...Object.keys(services).map(name => ({ name, type: 2 })), ...Object.keys(goods).map(name => ({ name, type: 1 }))]
  for (const [sort, category] of names.entries()) await call('/class/post', { ...category, sort })
  const units = new Set(
    Object.values(goods)
      .flat()
      .map(row => row[1]),
  )
  for (const name of units) await call('/unit/post', { name, type: 1 })
  await call('/product/label/form', {
    name: '茶饮',
    titles: jsonText([
      {
        title: '温度',
        labels: [
          { name: '热', price: '0' },
          { name: '温', price: '0' },
          { name: '少冰', price: '0' },
        ],
      },
      {
        title: '甜度',
        labels: [
          { name: '不加糖', price: '0' },
          { name: '少糖', price: '0' },
          { name: '加蜂蜜', price: '3' },
        ],
      },
    ]),
  })
  const category = finder((await call('/class/all')).all)
  const unit = finder((await call('/unit/all')).all)
  const labels = finder((await call('/product/label/list')).list)

  const images = (picture: string) => jsonText([`/static/goods/${picture}.svg`])
  let made = 0
  const barcode = () => ean13(`69700${String(++made).padStart(7, '0')}`)

  // Lists begin with what was added last.
  for (const [name, rows] of Object.entries(goods).reverse()) {
    for (const [item, measure, price, cost, , picture, { of, points = 0, labels: group } = {}] of rows.reverse()) {
      const specs: SpecForm[] | undefined = of?.rows.map(([attr_name, price, cost]) => ({
        attr_name,
        price: `${price}`,
        cost: `${cost}`,
        bar_code: barcode(),
      }))
      await call('/product/post', {
        type: 1,
        name: item,
        class_id: category(name),
        unit_id: unit(measure),
        label_group_id: group && labels(group),
        images: images(picture),
        ...(of ? { attr_title: of.title, attrs: jsonText(specs) } : { price, cost, integral: points, bar_code: barcode() }),
      })
    }
  }
  for (const [name, rows] of Object.entries(services).reverse()) {
    for (const [item, price, vip_price, duration, cost, picture] of rows.reverse()) {
      const [after_service, nursing_cycle] = care[item] ?? []
      await call('/product/post', {
        type: 2,
        name: item,
        class_id: category(name),
        price,
        vip_price: vip_price || '',
        duration,
        cost,
        after_service,
        nursing_cycle,
        images: images(picture),
      })
    }
  }
  await inside(stockUp)
}

/** The shelves are full on the day on which the books begin. */
async function stockUp(shop: Shop) {
  const shelf = new Map(
    Object.values(goods)
      .flat()
      .flatMap(
        ([name, , , , stock, , { of } = {}]) =>
          of?.rows.map(row => [`${name} ${row[0]}`, row[3]] as const) ?? [[`${name} `, stock] as const],
      ),
  )
  const rows = await shop.tx
    .select()
    .from(product)
    .where(and(eq(product.type, 1), isNull(product.deleted_at)))
  const opening = { type_name: '期初库存', source: 'product' }
  await moveStock(
    shop,
    rows.map(({ id, name, attr_name }) => ({ ...opening, product_id: id, num: String(shelf.get(`${name} ${attr_name}`)), source_id: id })),
    { created_at: firstDay(shop.now()) },
  )
}

const finder = (rows: { id: number; name: string }[]) => (name: string) => rows.find(row => row.name === name)!.id
