import { PaymentMethodId } from '@velmora/contract/codes'
import { MallOrderStatus, MallOrderType } from '@velmora/contract/mall/orders'
import { menuTree } from '@velmora/contract/rights'
import { hour } from '@velmora/contract/time'
import { jsonText, type ApiResponse } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import { expect, test } from 'vitest'
import { bookings } from '../bookings/schema'
import { bookOnline, OnlineStatus, releaseOnline } from '../finance/online-ledger'
import { voidOnline } from '../finance/online-returns'
import { online_ledger } from '../finance/schema'
import { mall_order, supply_order } from '../mall/schema'
import { giveCoupons } from '../members/coupons'
import { users } from '../members/schema'
import { addCredit, smsCredit } from '../messaging/credit'
import { hashPassword } from '../platform/http/session'
import { payment } from '../platform/outside/schema'
import { admin, store } from '../platform/schema'
import { testShop, type TestUser } from '../platform/testing'
import { room_order } from '../rooms/schema'
import { records } from '../sales/schema'
import { goodsIn } from '../stock/testing'

const shop = await testShop()
const rights = menuTree[0]!.children!.map(({ id }) => id)
const account = { name: '周敏', password: 'secret1', status: 1, jurisdictionList: rights }
const profile = { nickname: '滨江店', number: '0123', contacts: '周敏', contacts_mobile: '', avatar: '', region: '请选择', address: '' }
const nothingShared = { users_switch: 0, product_switch: 0, card_switch: 0, commission_switch: 0 }

const signIn = (account: string, password = 'secret1') =>
  shop.reply('/login/password', { account, password }, { apitoken: '', storeid: '' })
/** What an account that signs in with this password meets. */
async function works(username: string, password?: string) {
  const { code, data, msg } = await signIn(username, password)
  if (code < 0) return msg
  const headers = { apitoken: data.token, storeid: String(data.data.default_store.id) }
  return async () => (await shop.reply('/menu/tree', undefined, headers)).code
}
const stores = async (who: TestUser = shop) => (await who.call('/store/lists')).store.map(({ nickname }) => nickname)
const idOf = async (nickname: string) => (await shop.call('/store/lists')).store.find(row => row.nickname === nickname)!.id

test('a branch opens with its trade and somebody who can sign in, and shares what it says', async () => {
  await shop.call('/users/post', { name: '王芳' })
  const { username } = await shop.call('/store/admin/getUsername')
  expect((await shop.reply('/store/sub', { ...profile, ...nothingShared, ...account, jurisdictionList: [] })).msg).toBe('请选择权限')
  expect((await shop.reply('/store/sub', { ...profile, ...nothingShared, ...account, number: '123' })).msg).toBe(
    '请设置一个四位数的店铺编号',
  )
  expect(await stores()).toEqual(['测试店'])

  await shop.call('/store/sub', { ...profile, ...nothingShared, ...account, username })
  const { data } = await signIn(username)
  expect(data.data).toMatchObject({ is_admin: 0, default_store: { nickname: '滨江店', industry_id: 2 } })
  const id = await idOf('滨江店')
  const seen = async () => (await shop.call('/users', {}, { storeid: String(id) })).total
  expect(await seen()).toBe(0)
  const { info, default_admin } = await shop.call('/store/basicInfo', { id })
  expect(info).toMatchObject({ number: '0123', region: '请选择' })
  await shop.call('/store/sub', { ...info, users_switch: 1 })
  expect(await seen()).toBe(1)
  expect(default_admin).toMatchObject({ username, menus: rights })
  expect(default_admin!.allMenus.map(({ num }) => num).slice(0, 2)).toEqual([rights.length, 0])
  expect(await stores(await shop.operator())).toEqual(['测试店', '滨江店'])
  const shares = { users: true, product: false, card: false, commission: false }
  expect((await shop.call('/store/info', {}, { storeid: String(id) })).info.shares).toEqual(shares)
})

test('saving a branch touches its first operator only; an empty password and absent rights stay', async () => {
  const id = await idOf('滨江店')
  const { info, default_admin } = await shop.call('/store/basicInfo', { id })
  const { id: admin_id, username } = default_admin!
  const clerk = await shop.operator()
  const stranger = await shop.stranger()
  for (const other of [clerk, stranger, shop])
    expect((await shop.reply('/store/sub', { ...info, admin_id: other.id, password: 'hijacked' })).code).toBe(-1)

  const signedIn = await works(username)
  await Promise.all(Array.from({ length: 11 }, () => signIn(username, 'forgotten')))
  await shop.call('/store/sub', { ...info, admin_id, name: '周敏敏', password: '', status: 1 })
  expect(await (signedIn as () => Promise<number>)()).toBe(0)
  await shop.call('/store/sub', { ...info, admin_id, name: '周敏敏', password: 'secret2', status: 1 })
  expect(await (signedIn as () => Promise<number>)()).toBe(-999)
  expect(await works(username)).toBe('密码错误')
  expect((await shop.call('/store/admin/info', { id: admin_id })).info).toMatchObject({ name: '周敏敏', menus: rights })

  await shop.call('/store/sub', { ...info, admin_id, status: 2 })
  await shop.call('/store/sub', { ...info, admin_id })
  expect(await works(username, 'secret2')).toBe('该账号已停用，请联系管理员')
  await shop.call('/store/sub', { ...info, admin_id, status: 1 })
})

test('accounts get free names, work in their store, and end at once', async () => {
  const form = { name: '程蕾', password: 'secret1', status: 1, store_id: shop.store, menus: rights.join() }
  const { username } = await shop.call('/store/admin/getUsername')
  const [first, second] = await Promise.all([1, 2].map(() => shop.reply('/store/admin/post', { ...form, username })))
  const renamed = [first!, second!].map(({ msg }) => msg).toSorted()
  expect(renamed).toEqual(['保存成功', expect.stringMatching(/^保存成功，登录账号为\d+-\d+$/)])
  expect((await shop.reply('/store/admin/post', { ...form, password: '' })).msg).toBe('请输入密码')
  expect((await shop.reply('/store/admin/post', { ...form, menus: '999999' })).msg).toBe('请选择权限')
  expect((await shop.reply('/store/admin/post', { ...form, store_id: (await shop.stranger()).store })).msg).toBe('数据不存在')

  const { list } = await shop.call('/store/admin', { limit: 999 })
  expect(list[0]).toMatchObject({ id: shop.id, is_admin: 1, store: { nickname: '测试店' } })
  const { id } = list.find(row => row.username === username)!
  const phone = (await works(username)) as () => Promise<number>
  await shop.call('/store/admin/post', { ...form, id, password: '' })
  expect(await phone()).toBe(0)
  await shop.call('/store/admin/post', { ...form, id, password: '', status: 2 })
  expect([await phone(), await works(username)]).toEqual([-999, '该账号已停用，请联系管理员'])
  await shop.call('/store/admin/del', { id })
  expect(await works(username)).toBe('用户不存在')
  expect((await shop.call('/store/admin/getUsername')).username).not.toBe(username)
})

test('a form that was open elsewhere changes only what it says; a new password takes the old phone off the account', async () => {
  const { id } = await shop.operator('consume')
  const mobile = '13700001111'
  const save = (fields: object) => shop.reply('/store/admin/post', { id, ...fields })
  await shop.service.db.update(admin).set({ mobile }).where(eq(admin.id, id))
  await save({ status: 2 })
  await save({ name: '许诺' })
  expect((await save({})).msg).toBe('保存成功')
  expect((await shop.call('/store/admin/info', { id })).info).toMatchObject({ name: '许诺', status: 2, menus: [expect.any(Number)] })
  await save({ status: 1 })
  expect((await save({ password: 'autumn-7' })).msg).toBe('保存成功，原绑定手机号已解绑')
  expect(await works(mobile, 'autumn-7')).toBe('用户不存在')
  // What one has done is not put down to whoever takes over his account.
  await save({ name: '钱小二', password: 'winter-8' })
  const [former] = await shop.service.db.select().from(admin).where(eq(admin.id, id))
  expect([former!.name, await works(former!.username, 'winter-8')]).toEqual(['许诺', expect.any(Function)])
  expect((await shop.call('/store/admin', { limit: 999 })).list).toContainEqual(
    expect.objectContaining({ name: '钱小二', username: former!.username }),
  )

  const branch = await idOf('滨江店')
  await shop.call('/store/sub', { id: branch, users_switch: 0 })
  await shop.call('/store/sub', { id: branch, address: '江南大道1号' })
  expect((await shop.call('/store/basicInfo', { id: branch })).info).toMatchObject({
    address: '江南大道1号',
    users_switch: 0,
    nickname: '滨江店',
  })
  await shop.call('/store/sub', { id: branch, users_switch: 1 })
})

test('an employee is bound to an account of his store, and proposed there', async () => {
  await shop.call('/job/post', { name: '前台' })
  await shop.call('/staff/post', { name: '许念', mobile: '1', job_id: (await shop.call('/job')).list[0]!.id })
  const staff_id = (await shop.call('/staff/all')).all[0]!.id
  const clerk = await shop.operator()
  const { id } = clerk
  const form = { id, name: '许念', status: 1, menus: rights.join(), staff_id }
  expect((await shop.reply('/store/admin/post', { ...form, store_id: await idOf('滨江店') })).msg).toBe(
    '只能绑定所选店铺的员工，请切换到该店铺后再绑定',
  )
  await shop.call('/store/admin/post', { ...form, store_id: shop.store })
  expect((await shop.call('/store/admin/info', { id })).info.staff).toEqual({ id: staff_id, name: '许念' })
  await shop.call('/store/admin/post', { ...form, id: shop.id, store_id: shop.store })
  const staffIn = async (store: number) => (await shop.call('/store/info', {}, { storeid: String(store) })).tokenInfo.staff
  expect([await staffIn(shop.store), await staffIn(await idOf('滨江店'))]).toEqual([expect.objectContaining({ name: '许念' }), ''])

  // Whoever leaves is out at once; the owner, who serves customers as well, is not.
  expect((await shop.reply('/staff/del', { id: staff_id })).msg).toMatch(/^删除成功，登录账号[^、]+已停用$/)
  expect((await clerk.reply('/store/info')).code).toBe(-999)
  expect((await shop.call('/store/admin/info', { id: clerk.id })).info.status).toBe(2)
})

test('the administrator cannot lock himself out, and nobody else manages accounts', async () => {
  const ownAccount = { id: shop.id, name: '林悦', status: 1, store_id: shop.store, menus: rights.join() }
  expect((await shop.reply('/store/admin/post', { ...ownAccount, status: 2 })).msg).toBe('管理员账号不能停用')
  expect((await shop.reply('/store/admin/post', { ...ownAccount, password: 'taken-over' })).msg).toBe('请在“修改密码”中修改管理员的密码')
  expect((await shop.reply('/store/admin/del', { id: shop.id })).msg).toBe('管理员账号不能删除')
  const clerk = await shop.operator()
  const stranger = await shop.stranger()
  expect((await stranger.call('/store/admin')).total).toBe(1)
  for (const path of ['/store/basicInfo', '/store/del', '/store/admin/info', '/store/admin/del'] as const) {
    const id = path.includes('admin') ? clerk.id : await idOf('滨江店')
    expect((await clerk.reply(path, { id })).msg).toBe('您无此权限')
    if (path !== '/store/del') expect((await stranger.reply(path, { id })).msg).toBe('数据不存在')
  }
})

test('a branch is deleted by whoever has just proved his password; its people are out, its members stay', async () => {
  const id = await idOf('滨江店')
  const { username } = (await shop.call('/store/basicInfo', { id })).default_admin!
  const phone = (await works(username, 'secret2')) as () => Promise<number>
  expect((await shop.reply('/store/del', { id })).msg).toBe('请验证登录密码')

  await shop.call('/users/post', { name: '李娜' }, { storeid: String(id) })
  const password = 'flowers'
  await shop.service.db
    .update(admin)
    .set({ password_hash: await hashPassword(password) })
    .where(eq(admin.id, shop.id))
  await shop.call('/checkPassword', { password })
  expect((await shop.reply('/store/del', { id }, { storeid: String(id) })).msg).toBe('不能删除当前店铺，请先切换到其他店铺')
  expect((await shop.reply('/store/del', { id: shop.store }, { storeid: String(id) })).msg).toBe('数据不存在')
  const deposit = { source: 'booking', source_id: 1 } as const
  await shop.inside(shop => bookOnline({ ...shop, store: id }, { ...deposit, value: '100.00', payee: 0, status: OnlineStatus.open }))
  expect((await shop.reply('/store/del', { id })).msg).toBe('滨江店还有已付款的预约或商城订单未完成，请先处理')
  await shop.inside(shop => releaseOnline(shop, deposit.source, deposit.source_id))
  expect((await shop.reply('/store/del', { id })).msg).toBe('滨江店的账户余额还有￥99.65，请先提现，到账后再试')
  await shop.inside(shop => voidOnline({ ...shop, store: id }, deposit.source, deposit.source_id))
  await shop.call('/store/del', { id })

  expect([await phone(), await works(username, 'secret2')]).toEqual([-999, '该账号所属的店铺已删除，请联系管理员'])
  expect(await stores()).toEqual(['测试店'])
  expect((await shop.reply('/store/info', {}, { storeid: String(id) })).code).toBe(-3)
  expect((await shop.call('/users')).list.map(({ name }) => name)).toEqual(['李娜', '王芳'])
  expect((await shop.call('/store/admin', { limit: 999 })).list.find(row => row.username === username)!.store).toBeNull()
  const { list: acts } = await shop.sandbox<{ list: { what: string }[] }>('acts')
  const draw = { store: id, sent: { mobile: '13900000001' } }
  expect(await shop.sandbox(`act/${acts.findIndex(({ what }) => what === '抽奖')}`, draw)).toMatchObject({ msg: '门店已注销' })
  // Proved once, for one branch.
  expect((await shop.reply('/store/del', { id: (await shop.branch()).store })).msg).toBe('请验证登录密码')
})

test('a branch closes once nobody is left behind; the others go on with its members, their balances and their history', async () => {
  const branch = await shop.branch()
  await shop.call('/store/sub', { id: branch.store, nickname: '南门店', users_switch: 0 })
  const payment_method = jsonText([{ id: PaymentMethodId.cash, money: '500' }])
  const { users_id } = await branch.call('/users/post', { name: '吴倩' })
  const { id: sale } = await branch.call('/users/card/post1', { users_id, type: 3, money: '500', real_collect: '500', payment_method })
  await branch.call('/users/record/consume/money', { users_id, consumption_amount: '100' })
  const others = [{ money_reward: '5' }, { name: '存放' }, { money: '5', valid_date: new Date(0) }]
  const added = await shop.service.db
    .insert(users)
    .values(others.map(other => ({ store_id: branch.store, ...other })))
    .returning()
  const cream = await goodsIn(shop, '面霜', { stock: 1 })
  await branch.call('/stash/form', { user_id: added[1]!.id, type: 1, products: jsonText([{ id: cream.id, number: '1' }]) })
  const [booking] = await shop.service.db
    .insert(bookings)
    .values({ store_id: branch.store, users_id, start_at: new Date(), end_at: new Date(Date.now() + hour) })
    .returning()

  const close = async () => {
    await shop.call('/checkPassword', { password: 'flowers' })
    return (await shop.reply('/store/del', { id: branch.store })).msg
  }
  expect(await close()).toBe('南门店还有3位会员的余额、会员卡或存放的商品，请先开启“跨店扣卡”，由其他店铺继续服务')
  await shop.call('/store/sub', { id: branch.store, users_switch: 1 })
  expect(await close()).toBe('南门店还有1个预约未到店，请先处理')
  await branch.call('/subscribe/status', { id: booking!.id, status: 3 })
  // Her balance has paid it: the online account knows nothing of that.
  const order = { type: MallOrderType.goods, order_status: MallOrderStatus.toShip, reductions: {} as never }
  await shop.service.db.insert(mall_order).values({ ...order, store_id: branch.store, users_id })
  expect(await close()).toBe('南门店还有1个商城订单未完成，请先处理')
  await shop.service.db.delete(mall_order)
  const [guests] = await shop.service.db.insert(room_order).values({ store_id: branch.store, start_time: new Date() }).returning()
  expect(await close()).toBe('南门店还有1个房台未结账，请先处理')
  await shop.service.db.delete(room_order).where(eq(room_order.id, guests!.id))
  await shop.call('/allocation/post', { to_store: branch.store, products: jsonText([{ product_id: cream.id, number: 1 }]) })
  expect(await close()).toBe('南门店还有1张调拨单未收货，请先处理')
  await shop.call('/allocation/tovoid', { id: (await shop.call('/allocation', { status: 0 })).list[0]!.id })
  const bought = { admin_id: shop.id, name: '林悦', address: '江南大道', status: 1 } as const
  const [coming] = await shop.service.db
    .insert(supply_order)
    .values({ ...bought, store_id: branch.store })
    .returning()
  expect(await close()).toBe('南门店还有1个进货订单未收货，请先处理')
  await shop.service.db.delete(supply_order).where(eq(supply_order.id, coming!.id))
  await shop.inside(here => addCredit({ ...here, store: branch.store }, 500, '购买'))
  expect(await close()).toBe('')
  expect(await shop.inside(smsCredit)).toBe(500)

  expect(await stores()).not.toContain('南门店')
  expect((await shop.call('/store/lists', { users_id })).store.map(({ nickname }) => nickname)).toContain('南门店')
  expect((await shop.reply('/log/refund', { id: sale })).msg).toBe('该卡在南门店有扣卡记录，请先在“跨店消费”中退扣卡单')
  expect((await shop.call('/users/balanceTotal')).total_money).toBe('400.00')
  await shop.call('/users/record/consume/money', { users_id, consumption_amount: '30' })
  expect(await shop.call('/tongji', { type: 'kk', is_third_consume: 1 })).toMatchObject({ kkje: '30.00' })
  // What a third branch took of their balances, the first store owes it now.
  const third = await shop.branch()
  await third.call('/users/record/consume/money', { users_id, consumption_amount: '70' })
  expect(await shop.call('/tongji', { type: 'kk', is_third_consume: 1, consume_type: 2 })).toMatchObject({ kkje: '70.00' })
})

test('what is paid while its branch is being closed keeps it open, or is not paid there', async () => {
  const branch = await shop.branch()
  await shop.call('/store/sub', { id: branch.store, nickname: '北门店', users_switch: 0 })
  const { users_id } = await branch.call('/users/post', { name: '郑洁' })
  const cash = jsonText([{ id: PaymentMethodId.cash, money: '500' }])
  const topUp = () => branch.reply('/users/card/post1', { users_id, type: 3, money: '500', real_collect: '500', payment_method: cash })
  const { id: charge_id } = await branch.call('/payment/scanPay', { authCode: '1', tradeAmt: '60' })
  const scanned = jsonText([{ id: PaymentMethodId.scanned, money: '60', charge_id }])
  const sell = () => branch.reply('/users/record/consume/fast', { money: '60', payment_method: scanned })

  const whileClosing = async (table: PgTable, pay: () => Promise<ApiResponse<unknown>>) => {
    await shop.call('/checkPassword', { password: 'flowers' })
    const replies = await shop.atOnceIn(table, pay, () => shop.reply('/store/del', { id: branch.store }))
    expect(replies.filter(({ code }) => code === 0)).toHaveLength(1)
    // As if it had stayed open, for the next try.
    await shop.service.db.update(store).set({ deleted_at: null }).where(eq(store.id, branch.store))
  }
  await whileClosing(payment, sell)
  await shop.followPayments()
  const used = await shop.service.db.$count(records, eq(records.store_id, branch.store))
  expect(await shop.service.outside.payment.status(charge_id)).toBe(used ? 'paid' : 'returned')
  await shop.service.db.delete(online_ledger)
  await whileClosing(users, topUp)
})

test('what a member had in a branch stays in his history when the branch shares no more; its own members are its own', async () => {
  const branch = await shop.branch()
  const payment_method = jsonText([{ id: PaymentMethodId.cash, money: '500' }])
  const topUp = { type: 3, money: '500', real_collect: '500', payment_method }
  const { users_id } = await shop.call('/users/post', { name: '罗文' })
  const { id: sale } = await branch.call('/users/card/post1', { ...topUp, users_id })
  const off5 = await branch.call('/coupon/post', { type: 1, full: '50', reduce: '5', validity: 30 })
  const [coupon] = await shop.inside(here =>
    giveCoupons({ ...here, store: branch.store }, users_id, [{ id: off5.id, number: 1 }], 'grant', 0),
  )
  const { users_id: theirs } = await branch.call('/users/post', { name: '许静' })
  const { id: foreign } = await branch.call('/users/card/post1', { ...topUp, users_id: theirs })
  await shop.call('/store/sub', { id: branch.store, ...nothingShared })

  const history = async (users_id: number) =>
    (await shop.call('/log/list', { users_id, third_store_id: branch.store })).list.map(({ id }) => id)
  expect([await history(users_id), await history(theirs)]).toEqual([[sale], []])
  expect((await shop.reply('/users/coupon/used', { id: coupon! })).code).toBe(0)
  expect((await shop.reply('/log/refund', { id: foreign })).msg).toBe('数据不存在')
  expect((await shop.reply('/log/refund', { id: sale })).code).toBe(0)
})

test('stores that join each go on with their own record of a member and of goods that both know', async () => {
  const branch = await shop.branch()
  await shop.call('/store/sub', { id: branch.store, ...nothingShared })
  const both = [shop, branch]
  const own = []
  for (const here of both) {
    const { users_id } = await here.call('/users/post', { name: '韩雪', mobile: '13911119999' })
    const { id } = await goodsIn(here, '矿泉水', { bar_code: '6917' })
    own.push([users_id, id, id])
  }
  await shop.call('/store/sub', { id: branch.store, users_switch: 1, product_switch: 1, card_switch: 1 })

  const found = both.map(async here => [
    (await here.call('/users/exist', { mobile: '13911119999' })).user_id,
    (await here.call('/product/info/code', { code: '6917' })).product?.id,
    ...(await here.call('/product', { name: '6917' })).list.map(({ id }) => id),
  ])
  expect(await Promise.all(found)).toEqual(own)
})
