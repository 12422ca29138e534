// Clothes in the demo shop, its words for them and its racks. They show once its trade has been changed to a laundry's.
import type { LaundrySettingType } from '@velmora/contract/laundry/settings'
import type { DemoCall } from '../calls'

const words: [LaundrySettingType, string[]][] = [
  [1, ['波司登', '优衣库', '海澜之家', '耐克', '无品牌']],
  [2, ['黑色', '白色', '灰色', '藏青', '米色', '酒红']],
  [3, ['污渍', '破洞', '脱线', '褪色', '缺扣', '起球']],
  [4, ['柔顺', '除味', '防皱']],
  [5, ['不可暴晒', '不可机洗']],
  [6, ['手洗', '低温熨烫', '单独洗涤']],
  [7, ['腰带', '帽子', '备用扣', '内胆']],
  [8, ['S', 'M', 'L', 'XL', 'XXL']],
]

const addons: [string, string, string][] = [
  ['01', '加急', '15'],
  ['02', '精细熨烫', '10'],
  ['03', '去毛球', '8'],
]

export async function fillLaundry(call: DemoCall) {
  for (const [type, names] of words) for (const name of names) await call('/clothes/param/form', { type, name })
  for (const [no, name, price] of addons) await call('/clothes/param/standAddonForm', { no, name, price })
  for (const name of ['大衣区', '衬衫区']) await call('/clothes/stand/standClassForm', { name })
  const places = await call('/clothes/stand/standClassList')
  for (const [place, { id: class_id }] of places.entries())
    await call('/clothes/stand/form', { class_id, name: `${'AB'[place]}架`, start: place * 100 + 1, end: place * 100 + 60 })

  const racks = await call('/clothes/stand/list')
  const hangers = racks[0]!.numbers
  const [urgent] = await call('/clothes/param/standAddonList')
  const { list: items } = await call('/product', { type: 2, limit: 3 })
  const { list: members } = await call('/users', { limit: 2 })
  const garment = (place: number, extra: object = {}) => {
    const { id: product_id, price } = items[place % items.length]!
    return { product_id, price, stand_number: hangers[place]!.id, color: words[1]![1][place], brand: words[0]![1][place], ...extra }
  }
  const pays = { payment: 1, use_card: 0, money_reward_switch: 0 }
  const bought = [garment(0, { damage: '前领:污渍' }), garment(1, { addons: [urgent] })]
  const { real_collect } = await call('/clothes/preview', { ...pays, products: bought })
  await call('/clothes/order', { ...pays, products: bought, payment_method: JSON.stringify([{ id: 1, money: real_collect }]) })
  for (const [place, { id: users_id }] of members.entries())
    await call('/clothes/order', { users_id, payment: 0, products: [garment(2 + place), garment(4 + place, { remark: '周五取' })] })
  // One of them has fetched a part of his clothes.
  const { list } = await call('/clothes/list', { status: 1 })
  const { products } = await call('/clothes/detail', { id: list[0]!.id })
  await call('/clothes/takeClothes', { order_id: list[0]!.id, products_id: String(products[0]!.id) })
}
