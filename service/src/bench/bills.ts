import type { Id } from '@velmora/contract/wire'
import { idsOf, type Bench, type Figure } from './store'

/** A member's bill of three lines, priced and settled. */
export async function billFigures(bench: Bench): Promise<Figure[]> {
  const { ask, enter, store } = bench
  const { next, price, settle } = await counter(bench)

  const questions = ({ member, goods }: Sale) => [
    ask('select id, type, name, attr_name, price, vip_price, cost from product where id = any($1) and store_id = $2', [goods, store]),
    ask('select users.*, levels.* from users left join levels on levels.id = users.level_id where users.id = $1', [member]),
    ask(
      'select * from users_coupon join coupon on coupon.id = coupon_id where users_id = $1 and used_at is null and users_coupon.deleted_at is null and expire_time > now()',
      [member],
    ),
    ask('select * from full_minus where store_id = $1 and status <> 2 and deleted_at is null', [store]),
  ]

  let posts = 0
  async function bareSettle(sale: Sale) {
    const { member, goods } = sale
    await enter()
    const key = [store, String(posts++)]
    await Promise.all([
      ask('begin'),
      ask(`insert into request_keys (store_id, admin_id, key, body) values ($1, 0, $2, '') on conflict do nothing`, key),
      ask('select * from users where id = $1 for update', [member]),
      ...questions(sale),
      ask('select value from settings where store_id = $1 and key = any($2)', [store, ['commission_set', 'stock_warn', 'integral']]),
    ])
    const [made] = await ask<{ id: Id }>(
      `insert into records (store_id, users_id, type, type_name, money, real_collect, income) values ($1, $2, 5, '零散收银', 33, 33, 33) returning id::int`,
      [store, member],
    )
    const record = made!.id
    await Promise.all([
      ask('insert into record_pay (store_id, record_id, payment_id, money) values ($1, $2, 4, 33)', [store, record]),
      ask(
        `insert into record_product (store_id, record_id, product_id, name, use_number, old_product_price, new_product_price)
         select store_id, $1, id, name, 1, price, price from product where id = any($2)`,
        [record, goods],
      ),
      ask('update users set consume = consume + 33, dissipate_date = now() where id = $1', [member]),
      ask(
        `insert into member_log (store_id, users_id, record_id, field, type_name, before, value, after) values ($1, $2, $3, 'consume', '零散收银', 0, 33, 33)`,
        [store, member, record],
      ),
      ask('select * from levels where store_id = $1 and self_advance = 1 and deleted_at is null', [store]),
      ask(
        `with moved as (
           insert into stock (store_id, product_id, stock) select $1, id, -1 from product where id = any($2) and type = 1 order by id
           on conflict (store_id, product_id) do update set stock = stock.stock - 1 returning *)
         insert into stock_movement (store_id, product_id, num, after, type_name, source, source_id)
         select store_id, product_id, -1, stock, '零散收银', 'record', $3 from moved`,
        [store, goods, record],
      ),
      ask(`update request_keys set reply = '{}' where store_id = $1 and admin_id = 0 and key = $2`, key),
      ask('commit'),
    ])
  }

  return [
    { name: 'price of a bill', ours: () => price(next()), bare: () => Promise.all([enter(), ...questions(next())]), times: 4 },
    { name: 'settled bill', ours: () => settle(next()), bare: () => bareSettle(next()), times: 4 },
  ]
}

export interface Sale {
  member: Id
  goods: Id[]
  cashier: number
}

/** What a cashier sells: always to somebody else, three neighbours of the shelf. */
export async function counter(bench: Bench) {
  const { call, ask, store } = bench
  const members = await idsOf(bench, 'users', 50_000)
  const items = await ask<{ id: Id; price: string }>('select id::int, price from product where store_id = $1 order by id', [store])
  let sales = 0
  const lines = ({ goods }: Sale) => JSON.stringify(goods.map(id => ({ id, number: 1, addons: [], typed: 0 })))
  const due = ({ goods }: Sale) => items.filter(({ id }) => goods.includes(id)).reduce((sum, { price }) => sum + Number(price), 0)

  return {
    next(cashier = 0): Sale {
      const place = (++sales * 7) % (items.length - 3)
      return { cashier, member: members[sales % members.length]!, goods: items.slice(place, place + 3).map(({ id }) => id) }
    },
    price: (sale: Sale) =>
      call('/users/record/consume/all/discount', { users_id: sale.member, products: lines(sale), calculate: 1 }, sale.cashier),
    settle: (sale: Sale) =>
      call(
        '/users/record/consume/all',
        { users_id: sale.member, products: lines(sale), payment_method: JSON.stringify([{ id: 4, money: due(sale) }]) },
        sale.cashier,
      ),
  }
}
