// A member's bill of three lines, priced and settled.
import type { Bench, Figure } from './index'

export async function billFigures({ call, bare, enter, store }: Bench): Promise<Figure[]> {
  const ids = (await bare.query<{ id: number }>('select id::int from product where store_id = $1 order by id limit 3', [store])).rows.map(
    ({ id }) => id,
  )
  const members = (
    await bare.query<{ id: number }>('select id::int from users where store_id = $1 order by id limit 50000', [store])
  ).rows.map(({ id }) => id)
  let next = 0
  const member = () => members[next++ % members.length]!
  const products = JSON.stringify(ids.map(id => ({ id, number: 1, addons: [], typed: 0 })))

  const items = () =>
    bare.query('select id, type, name, attr_name, price, vip_price, cost from product where id = any($1) and store_id = $2', [ids, store])
  const price = async (id: number) => {
    await items()
    await bare.query('select users.*, levels.* from users left join levels on levels.id = users.level_id where users.id = $1', [id])
    await bare.query(
      `select * from users_coupon join coupon on coupon.id = coupon_id where users_id = $1 and used_at is null and users_coupon.deleted_at is null and expire_time > now()`,
      [id],
    )
    await bare.query('select * from full_minus where store_id = $1 and status <> 2 and deleted_at is null', [store])
  }
  const setting = (key: string) => bare.query('select value from settings where store_id = $1 and key = $2', [store, key])

  async function settle() {
    const id = member()
    await bare.query('begin')
    await enter()
    await bare.query('select * from users where id = $1 for update', [id])
    await price(id)
    for (const key of ['commission_set', 'payment_commission', 'integral']) await setting(key)
    const { rows } = await bare.query<{ id: number }>(
      `insert into records (store_id, users_id, type, type_name, money, real_collect, income) values ($1, $2, 5, '零散收银', 33, 33, 33) returning id::int`,
      [store, id],
    )
    const record = rows[0]!.id
    await bare.query('insert into record_pay (store_id, record_id, payment_id, money) values ($1, $2, 4, 33)', [store, record])
    await bare.query(
      `insert into record_product (store_id, record_id, product_id, name, use_number, old_product_price, new_product_price) select store_id, $1, id, name, 1, price, price from product where id = any($2)`,
      [record, ids],
    )
    await bare.query(
      `insert into stock (store_id, product_id, stock) select $1, id, -1 from product where id = any($2) and type = 1 on conflict (store_id, product_id) do update set stock = stock.stock - 1 returning *`,
      [store, ids],
    )
    await bare.query(
      `insert into stock_movement (store_id, product_id, num, after, type_name, source, source_id) select store_id, id, -1, 0, '零散收银', 'record', $1 from product where id = any($2) and type = 1`,
      [record, ids],
    )
    await bare.query('update users set consume = consume + 33, dissipate_date = now() where id = $1 returning consume', [id])
    await bare.query(
      `insert into member_log (store_id, users_id, record_id, field, type_name, before, value, after) values ($1, $2, $3, 'consume', '零散收银', 0, 33, 33)`,
      [store, id, record],
    )
    await bare.query('select * from levels where store_id = $1 and self_advance = 1 and deleted_at is null', [store])
    await bare.query('commit')
  }

  const sum = (await bare.query<{ sum: string }>('select sum(price) from product where id = any($1)', [ids])).rows[0]!.sum
  const payment_method = JSON.stringify([{ id: 4, money: sum }])
  return [
    {
      name: 'price of a bill',
      ours: () => call('/users/record/consume/all/discount', { users_id: member(), products, calculate: 1 }),
      bare: async () => {
        await enter()
        await price(member())
      },
    },
    { name: 'settled bill', ours: () => call('/users/record/consume/all', { users_id: member(), products, payment_method }), bare: settle },
  ]
}
