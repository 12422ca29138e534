// The reports over a whole year, to which all the million bills belong.
import { sql } from 'drizzle-orm'
import { now, type Bench } from './store'

const year = { start_time: `${now.getFullYear()}-01-01`, end_time: `${now.getFullYear()}-12-31` }
const tongji = (type: string, extra: object = {}) => ['/tongji', { type, ...extra }] as const

const reports: Record<string, readonly [path: string, body: object]> = {
  income: tongji('all'),
  'bills behind it': tongji('ks'),
  'cards that paid': tongji('kk'),
  'one payment method': tongji('pay_method', { payment_id: 4 }),
  'items sold': ['/stats/top_sales', {}],
  profit: ['/stats/profit', {}],
  employees: tongji('staff_commission1'),
  'all employees': tongji('staff_commission_total'),
}

/** What the bills would have left in the other books: one item and one commission each, and every other one was paid by a card. */
async function fillBooks({ ask, db, store }: Bench) {
  await ask(`insert into staff (store_id, name) select $1, '员工' || i from generate_series(1, 30) i`, [store])
  const each = (table: 'product' | 'staff') =>
    `from records, (select array_agg(id) as ids from ${table} where store_id = $1) one where store_id = $1`
  await Promise.all([
    ask(
      `insert into record_product (store_id, record_id, product_id, name, use_number, old_product_price, new_product_price, cost, created_at)
       select store_id, id, ids[1 + id % array_length(ids, 1)], '商品', 1, 50, 50, 10, created_at ${each('product')}`,
      [store],
    ),
    ask(
      `insert into commission (store_id, record_id, staff_id, scene, achievement_type, number, money, achievement, created_at)
       select store_id, id, ids[1 + id % array_length(ids, 1)], 5, 2, 1, 5, 50, created_at ${each('staff')}`,
      [store],
    ),
    ask(
      `insert into member_log (store_id, users_id, record_id, field, type_name, before, value, after, created_at)
       select store_id, users_id, id, 'money', '扣卡结账', 100, -50, 50, created_at from records where store_id = $1 and id % 2 = 0`,
      [store],
    ),
  ])
  await db.execute(sql`vacuum analyze`)
}

/** Each report by its name, to be timed. */
export async function yearReports(bench: Bench): Promise<[name: string, run: () => Promise<unknown>][]> {
  await fillBooks(bench)
  return Object.entries(reports).map(([name, [path, body]]) => [name, () => bench.call(path, { ...year, ...body })])
}
