// The little shop in which bills are tried out. Services S 100.00 and T 80.00; goods G 150.00 and H 25.00, H with a label of 2.00.
// Member X has no grade; Y pays 90 % for goods, 85 % for services, 95 % of typed amounts. A earns 10 % on everything, B 5 %.
import { CommissionScope } from '@velmora/contract/codes'
import type { Id, Money } from '@velmora/contract/wire'
import { labels, label_group, product } from '../items/schema'
import { full_minus } from '../marketing/schema'
import { levels, users } from '../members/schema'
import { testShop } from '../platform/testing'
import { commission_rule, commission_rule_job, job, staff } from '../staff/schema'
import { moveStock } from '../stock/ledger'

export async function exampleShop() {
  const shop = await testShop()
  const { db } = shop.service
  const store_id = shop.store
  const [group] = await db.insert(label_group).values({ store_id, name: '加料' }).returning()
  const [label] = await db
    .insert(labels)
    .values({ store_id, label_group_id: group!.id, title: '加料', name: '珍珠', price: '2.00' })
    .returning()

  const item = async (name: string, type: 1 | 2, price: Money, overrides: Partial<typeof product.$inferInsert> = {}) =>
    (
      await db
        .insert(product)
        .values({ store_id, uuid: name, name, type, price, ...overrides })
        .returning()
    )[0]!.id
  const S = await item('S', 2, '100.00')
  const T = await item('T', 2, '80.00')
  const G = await item('G', 1, '150.00')
  const H = await item('H', 1, '25.00', { label_group_id: group!.id })
  await shop.inside(shop =>
    moveStock(
      shop,
      [G, H].map(product_id => ({ product_id, num: '10', type_name: '采购入库', source: 'test', source_id: 1 })),
    ),
  )

  const [level] = await db.insert(levels).values({ store_id, name: '金卡', goods_radio: 90, service_radio: 85, zd_radio: 95 }).returning()
  const member = async (name: string, overrides: Partial<typeof users.$inferInsert> = {}) =>
    (
      await db
        .insert(users)
        .values({ store_id, name, ...overrides })
        .returning()
    )[0]!.id

  const employee = async (name: string) => {
    const [position] = await db.insert(job).values({ store_id, name }).returning()
    const [made] = await db.insert(staff).values({ store_id, name, job_id: position!.id }).returning()
    return { id: made!.id, job_id: position!.id }
  }
  const A = await employee('A')
  const B = await employee('B')
  /** What A and B earn with an item or card type; 0 stands for whatever has no list. */
  const reward = async (type_data: CommissionScope, target_id: Id, overrides: Partial<typeof commission_rule.$inferInsert> = {}) => {
    const [rule] = await db
      .insert(commission_rule)
      .values({ store_id, type_data, target_id, ...overrides })
      .returning()
    const rates = [
      { job_id: A.job_id, radio: '10' },
      { job_id: B.job_id, radio: '5' },
    ]
    await db.insert(commission_rule_job).values(rates.map(rate => ({ rule_id: rule!.id, fkk_radio: rate.radio, ...rate })))
  }
  const { counts, storedValue, typedAmount } = CommissionScope
  for (const id of [G, H]) await reward(CommissionScope.goods, id)
  for (const id of [S, T]) await reward(CommissionScope.service, id)
  for (const scope of [counts, storedValue, typedAmount]) await reward(scope, 0)

  return {
    shop,
    db,
    S,
    T,
    G,
    H,
    label: label!.id,
    level: level!.id,
    X: await member('X'),
    Y: await member('Y', { level_id: level!.id }),
    A: A.id,
    B: B.id,
    item,
    member,
    reward,
    /** An offer of the store, from now on. */
    offer: async (full: Money, minus: Money) => (await db.insert(full_minus).values({ store_id, full, minus }).returning())[0]!.id,
  }
}
