import { day } from '@velmora/contract/time'
import { eq, inArray, isNotNull, sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { bookings } from '../bookings/schema'
import { card_types } from '../cards/schema'
import { bookOnline } from '../finance/online-ledger'
import { voidOnline } from '../finance/online-returns'
import { online_ledger, payout_account } from '../finance/schema'
import { product } from '../items/schema'
import { supply_order } from '../mall/schema'
import { moveMember } from '../members/ledger'
import { levels, member_log, users } from '../members/schema'
import { dateText } from '../platform/dates'
import { hashPassword } from '../platform/http/session'
import { sandbox_charge } from '../platform/outside/schema'
import { admin, store } from '../platform/schema'
import { refuse } from '../platform/shop'
import { record_product, records } from '../sales/schema'
import { audit } from '../sales/settle/audit'
import { exampleShop } from '../sales/testing'
import { commission, staff } from '../staff/schema'
import { clearStores, storeRows, tableNames } from './clear'

const { shop, db, X, Y, S, T } = await exampleShop()
const branch = await shop.branch()
const password = 'Gate1234'
await db
  .update(admin)
  .set({ password_hash: await hashPassword(password) })
  .where(eq(admin.id, shop.id))

/** Tables in which no row is a single store's. */
const common = [
  'attempts',
  'captcha',
  'home_banner',
  'migration',
  'news',
  'news_read',
  'sandbox_charge',
  'sandbox_message',
  'sandbox_review',
  'schedule',
  'session',
  'sms_code',
  'store',
  'supply_category',
  'supply_goods',
  'supply_sku',
  'tutorial',
]

test('every table is emptied with its store, kept by its area, or common to all', async () => {
  await shop.inside(async shop => {
    const { storeCondition, keptTables } = await storeRows(shop, [shop.store])
    expect((await tableNames(shop.tx)).filter(table => !storeCondition(table) && !keptTables.includes(table)).toSorted()).toEqual(common)
  })
})

/** A bill of a store, for a member and an item that may be another's. */
async function bill(store_id: number, users_id: number, product_id: number) {
  const [made] = await db.insert(records).values({ store_id, users_id, type: 5, admin_id: shop.id }).returning()
  await db.insert(record_product).values({ store_id, record_id: made!.id, product_id, name: '服务' })
}

/** Columns that name a row that is not there. */
async function broken(): Promise<string[]> {
  const { rows } = await db.execute<{ name: string; check: string }>(sql`
    select conrelid::regclass || '.' || own.attname as name, format('select count(*)::int as count from %s a where %I is not null and not exists (select from %s b where b.%I = a.%I)',
      conrelid::regclass, own.attname, confrelid::regclass, other.attname, own.attname) as check
    from pg_constraint
    join pg_attribute own on own.attrelid = conrelid and own.attnum = conkey[1]
    join pg_attribute other on other.attrelid = confrelid and other.attnum = confkey[1]
    where contype = 'f'`)
  const found = []
  for (const { name, check } of rows) if ((await db.execute<{ count: number }>(sql.raw(check))).rows[0]!.count) found.push(name)
  return found
}

test('an emptied store has lost its data, and nobody else has', async () => {
  await shop.inside(shop => moveMember(shop, { users_id: X, field: 'money', value: 50, type_name: '测试' }))
  await db.update(users).set({ parent_id: Y }).where(eq(users.id, X))
  await bill(shop.store, X, S)
  await bill(branch.store, Y, T)
  const { users_id } = await branch.call('/users/post', { name: '分店会员' })
  const ordered = { store_id: shop.store, admin_id: shop.id, name: '林悦', address: '江南大道' }
  await db.insert(supply_order).values([
    { ...ordered, status: 1 },
    { ...ordered, status: 3 },
  ])

  expect((await shop.reply('/store/empty', { password: 'guess' })).msg).toBe('密码错误')
  expect((await (await shop.operator('shopInfo')).reply('/store/empty', { password })).msg).toBe('您无此权限')
  expect(await db.$count(users)).toBe(3)

  expect(await shop.reply('/store/empty', { password })).toMatchObject({ code: 0, msg: '数据已清空' })
  // What the branch's bill names has gone out of sight only.
  const left = await db.select().from(users)
  expect(left.map(({ id, deleted_at }) => [id, !!deleted_at])).toEqual(
    expect.arrayContaining([
      [Y, true],
      [users_id, false],
    ]),
  )
  expect(left).toHaveLength(2)
  expect(await db.$count(product, inArray(product.id, [S, T]))).toBe(1)
  expect((await db.select().from(records)).map(row => row.store_id)).toEqual([branch.store])
  // What the store has paid for is still on its way.
  expect(await db.select({ status: supply_order.status }).from(supply_order)).toEqual([{ status: 1 }])
  expect(await broken()).toEqual([])
  expect((await shop.call('/users')).list.map(({ name }) => name)).toEqual(['分店会员'])
})

test.each([
  ['looking for references row by row', '', 'yes'],
  ['without that where it may', 'grant set on parameter session_replication_role to clerk', ''],
])('an ordinary role of the database empties a store, too, %s', async (_, grant, looked) => {
  const emptied = shop.inside(async ({ tx, ...shop }) => {
    await tx.execute(`
      create function looked() returns trigger language plpgsql as $$ begin perform set_config('test.looked', 'yes', true); return null; end $$;
      create trigger looked after delete on records execute function looked();
      create role clerk; grant all on all tables in schema public to clerk; ${grant}`)
    await tx.execute('set local role clerk')
    await clearStores({ tx, ...shop }, [branch.store])
    const { rows } = await tx.execute(`select coalesce(current_setting('test.looked', true), '') as looked`)
    // The role goes with the transaction.
    refuse(JSON.stringify(rows))
  })
  await expect(emptied).rejects.toThrow(JSON.stringify([{ looked }]))
})

test('members of other stores keep what they own, whoever helped out his pay, and whoever booked has his deposit back', async () => {
  const list = (...rows: object[]) => JSON.stringify(rows)
  const [cut] = await db.insert(product).values({ store_id: branch.store, uuid: 'cut', name: '剪发', type: 2, price: '50' }).returning()
  const [gold] = await db.insert(levels).values({ store_id: branch.store, name: '分店金卡' }).returning()
  const [card] = await db
    .insert(card_types)
    .values({ store_id: branch.store, type: 6, name: '权益卡', price: '9', level_id: gold!.id })
    .returning()
  const { users_id } = await shop.call('/users/post', { name: '总店会员' })
  const { users_id: local } = await branch.call('/users/post', { name: '两店会员' })
  const sale = (of: number) => ({ users_id: of, money: 100, real_collect: 100 })
  for (const id of [users_id, local]) {
    await branch.call('/users/card/post1', { ...sale(id), type: 2, product: list({ id: cut!.id, number: 3 }) })
    await shop.call('/users/card/post1', { ...sale(id), type: 3 })
    await branch.call('/users/record/consume/money', { users_id: id, products: list({ id: cut!.id, number: 1 }) })
  }
  await branch.call('/users/card/post', { users_id, card_id: card!.id, real_collect: 9 })
  const [goods] = await db.insert(product).values({ store_id: branch.store, uuid: 'oil', name: '精油', type: 1 }).returning()
  await branch.call('/stash/form', { user_id: users_id, type: 1, products: list({ id: goods!.id, number: 2 }) })
  const times = { start_at: new Date(Date.now() + day), end_at: new Date(Date.now() + 2 * day) }
  const [booked] = await db
    .insert(bookings)
    .values({ store_id: branch.store, ...times, deposit: '20.00' })
    .returning()
  const deposit = { source: 'booking', source_id: booked!.id } as const
  await shop.inside(shop => bookOnline({ ...shop, store: branch.store }, { ...deposit, value: '20.00', payee: 0 }))

  const [served] = await db.select().from(records).where(eq(records.store_id, branch.store))
  const [helper] = await db.insert(staff).values({ store_id: shop.store, name: '小陈' }).returning()
  const pay = { staff_id: helper!.id, scene: 6, achievement_type: 1, money: '10.00' } as const
  await db.insert(commission).values({ ...pay, store_id: branch.store, record_id: served!.id })

  const owns = async () => [
    (await shop.call('/staff/month/get', { staff_id: helper!.id, month: dateText(new Date()).slice(0, 7) })).data.total,
    await shop.call('/users/info', { id: users_id }),
    (await shop.call('/users/card', { users_id })).list.map(({ surplus_number, card }) => [surplus_number, card.level]),
    await shop.call('/stash/index', { user_id: users_id }),
  ]
  const before = await owns()
  await branch.call('/store/empty', { password })
  expect(await owns()).toEqual(before)
  for (const table of [records, member_log, levels])
    expect(await db.$count(table, eq(table.store_id, branch.store))).toBe(table === levels ? 1 : 0)
  expect(await db.select().from(online_ledger)).toMatchObject([{ ...deposit, status: 2 }])
  const [held] = (await shop.call('/users/card', { users_id })).list
  await shop.call('/users/record/consume', {
    users_id,
    users_card_id: held!.id,
    users_product: list({ id: held!.products[0]!.id, number: 1 }),
  })
  expect([await shop.inside(({ tx }) => audit(tx)), await broken()]).toEqual([[], []])
})

test('a closed account takes its stores, its people and their sign-ins along', async () => {
  const operator = await shop.operator('cash')
  const stranger = await shop.stranger()
  await stranger.call('/users/post', { name: '别人的会员' })
  expect((await operator.reply('/logoff', { password })).msg).toBe('您无此权限')

  // Nobody could withdraw it any more.
  const deposit = { source: 'booking', source_id: 1 } as const
  await shop.inside(shop => bookOnline({ ...shop, store: branch.store }, { ...deposit, value: '100.00', payee: 0 }))
  expect((await shop.reply('/logoff', { password })).msg).toBe('测试店的账户余额还有￥99.65，请先提现，到账后再试')
  await shop.inside(shop => voidOnline({ ...shop, store: branch.store }, deposit.source, deposit.source_id))

  const [sms] = (await shop.call('/sms/setmeal/all')).list
  const order = { sms_setmeal_id: sms!.id, sms_setmeal_price: sms!.total, sms_setmeal_number: sms!.number, type: 'wechat' }
  const { sandbox } = (await shop.call('/createSmsOrder', order)) as { sandbox: string }

  await db.insert(payout_account).values({ store_id: shop.store, bank_number: '6222020200112233445' })
  const close = () => shop.reply('/logoff', { password })
  expect((await shop.atOnce(close, close)).map(({ code }) => code)).toEqual([0, 0])
  for (const who of [shop, operator, branch]) expect((await who.reply('/store/info')).code).toBe(-999)
  expect((await db.select().from(store)).filter(row => !row.deleted_at).map(({ id }) => id)).toEqual([stranger.store])
  expect((await stranger.call('/users')).list).toHaveLength(1)
  expect([await db.$count(users), await db.$count(member_log), await db.$count(payout_account)]).toEqual([1, 0, 0])
  const known = await db.select().from(admin).where(isNotNull(admin.deleted_at))
  expect(known.filter(({ username, mobile, last_line }) => username || mobile || last_line)).toEqual([])
  expect(await broken()).toEqual([])

  // What is paid too late would be nobody's.
  await shop.http.inject({ method: 'POST', url: sandbox, payload: { status: 'paid' } })
  await shop.followPayments()
  expect(await db.select({ status: sandbox_charge.status }).from(sandbox_charge)).toEqual([{ status: 'returned' }])
})
