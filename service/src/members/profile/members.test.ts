import { eq } from 'drizzle-orm'
import { beforeAll, expect, test } from 'vitest'
import { testShop } from '../../platform/testing'
import { moveMember } from '../ledger'
import { levels, users } from '../schema'

const shop = await testShop()
const { db } = shop.service
shop.setTime('2026-05-10T10:00:00+08:00')

const add = async (member: Record<string, unknown>) => (await shop.call('/users/post', { id: '', ...member })).users_id
const info = async (id: number) => (await shop.call('/users/info', { id })).user
const names = async (query: object) => (await shop.call('/users', query)).list.map(({ name }) => name)

const [gold] = await db.insert(levels).values({ store_id: shop.store, name: '金卡' }).returning()
const ids: Record<string, number> = {}

beforeAll(async () => {
  ids.王芳 = await add({ name: '王芳', mobile: '13800005678', birthday: '1990-05-12', level_id: gold!.id })
  ids.王小芳 = await add({ name: '王小芳', mobile: '13911112222', card_number: 'VIP0088', birthday_type: 1, birthday: '1985-03-24' })
  ids.李娜 = await add({
    name: '李娜',
    mobile: '13700001111',
    car_number: '浙A12345',
    cars: JSON.stringify([{ license: '浙B66666' }]),
    parent_id: ids.王芳,
  })
  const move = (id: number, field: 'money' | 'arrears' | 'consume', value: number) =>
    shop.inside(shop => moveMember(shop, { users_id: id, field, value, type_name: '测试', overdraw: true }))
  await move(ids.王芳, 'money', 300)
  await move(ids.王芳, 'consume', 900)
  await move(ids.王小芳, 'money', -5)
  await move(ids.李娜, 'arrears', 20)
  await move(ids.李娜, 'consume', 50)
})

test.each([
  // what is asked            who is found, the newest first
  [{}, ['李娜', '王小芳', '王芳']],
  [{ name: '芳' }, ['王小芳', '王芳']],
  [{ name: '王芳' }, ['王芳']],
  [{ name: '5678' }, ['王芳']],
  [{ name: 'vip00' }, ['王小芳']],
  [{ name: '浙b6' }, ['李娜']],
  [{ name: '%' }, []],
  [{ name: '王', is_arrears: 1 }, ['王小芳']],
  [{ is_arrears: 1 }, ['李娜', '王小芳']],
  [{ consume_ten: 1 }, ['王芳', '李娜']],
  [{ is_zero: 1 }, ['王小芳']],
  [{ user_level: gold!.id }, ['王芳']],
  [{ card_type: '2' }, ['王芳']],
  [{ card_type: '1,2,3,4,5', money: '4' }, []],
  [{ money: '3' }, ['王芳']],
  [{ birthday: '1' }, ['王小芳']],
  [{ birthday: '2' }, ['王小芳', '王芳']],
  [{ is_son: 1 }, ['李娜']],
  [{ is_parent: 1 }, ['王芳']],
  [{ page: 2, limit: 2 }, ['王芳']],
  // Whoever can pay with a card comes first.
  [{ for_consume: 1 }, ['王芳', '李娜', '王小芳']],
  [{ for_consume: 1, page: 2, limit: 2 }, ['王小芳']],
  [{ for_consume: 1, name: '芳' }, ['王芳', '王小芳']],
])('%j finds %j', async (query, found) => expect(await names(query)).toEqual(found))

test('whoever may not see phone numbers cannot find them out piece by piece', async () => {
  const clerk = await shop.operator()
  const found = async (name: string) => (await clerk.call('/users', { name })).list.map(({ name }) => name)
  expect(await Promise.all(['13800005678', '5678', '1380', '05678', '678', 'VIP0', '芳', 'B666'].map(found))).toEqual([
    ['王芳'],
    ['王芳'],
    [],
    [],
    [],
    ['王小芳'],
    ['王小芳', '王芳'],
    ['李娜'],
  ])
})

test('whoever has not come for long is asleep, new members are not', async () => {
  expect(await names({ is_sleep: 1 })).toEqual([])
  await db
    .update(users)
    .set({ dissipate_date: new Date('2026-01-01') })
    .where(eq(users.id, ids.王芳!))
  expect(await names({ is_sleep: 1 })).toEqual(['王芳'])
  const { setting } = await shop.call('/setting', { key: 'losswarning' })
  expect(setting).toEqual({ days: 90 })
  expect(await shop.call('/users', { is_sleep: 1 })).toMatchObject({ sleep_days: 90 })
  expect(await names({ unconsume: '180' })).toEqual([])
})

test('the figures beside a list count the store, whatever was asked', async () => {
  expect(await shop.call('/users', { name: '王芳' })).toMatchObject({
    total: 1,
    last_page: 1,
    all_number: 3,
    card_number: 1,
    fit_number: 2,
  })
})

test('the filter that schools use for their classes is none of the first five', async () => {
  expect((await shop.call('/users', {})).search.slice(5)).toEqual([{ key: 'user_level', name: '会员等级', value: { [gold!.id]: '金卡' } }])
})

test('a save changes what it names and nothing else', async () => {
  const id = await add({ name: '赵敏', mobile: '13600000001', insure_expire: '2026-12-5 ', insure_remind: '' })
  await shop.inside(shop => moveMember(shop, { users_id: id, field: 'money', value: 10, type_name: '测试' }))
  const shown = { mobile: '136****0001', money: '9999' }
  await shop.call('/users/post', { ...shown, id, remark: '怕冷' })
  expect(await info(id)).toMatchObject({ name: '赵敏', mobile: '13600000001', remark: '怕冷', money: '10.00', insure_remind: 0 })
  expect(new Date((await info(id)).insure_expire * 1000)).toEqual(new Date('2026-12-05T00:00:00+08:00'))

  // A grade that is over is none; given again, it does not end as before.
  await db
    .update(users)
    .set({ level_id: gold!.id, level_finishtime: new Date('2026-01-01') })
    .where(eq(users.id, id))
  expect(await info(id)).toMatchObject({ level_id: null, level: {}, level_data: 1 })
  await shop.call('/users/post', { id, level_id: gold!.id, parent_id: ids.王芳 })
  expect(await info(id)).toMatchObject({ level: { name: '金卡' }, level_finishtime: 0, level_data: 2, parent: { name: '王芳' } })
  await shop.call('/users/post', { id, level_id: '', parent_id: '' })
  expect(await info(id)).toMatchObject({ level_id: null, level: {}, parent_id: null, parent: {}, remark: '怕冷' })
  const given = (await shop.call('/log/usersLog1', { users_id: id, limit: 2 })).list
  expect(given.map(({ type_name, field, store_admin }) => [type_name, field, store_admin!.name])).toEqual([
    ['调整等级', '无', '测试'],
    ['调整等级', '金卡', '测试'],
  ])
})

test('a record that comes back whole, as phones send it, changes nothing', async () => {
  const before = await info(ids.李娜!)
  await shop.call('/users/post', { ...before, birthday: before.birthday_date, field: '[]', cars: '[]' })
  expect(await info(ids.李娜!)).toEqual(before)
  expect(before.car_numbers).toBe('浙A12345,浙B66666')
})

test('a plate that was mistyped is corrected, and one too many goes', async () => {
  const id = await add({ name: '车主', cars: JSON.stringify([{ license: '浙A11111', model: '途观' }, { license: '浙A22222' }]) })
  const cars = [
    { license: '浙A33333', was: '浙A11111' },
    { license: '', was: '浙A22222' },
  ]
  await shop.call('/users/post', { id, cars: JSON.stringify(cars) })
  expect(await shop.call('/users/cars', { user_id: id })).toMatchObject([{ license: '浙A33333', model: '途观' }])
  expect((await info(id)).car_numbers).toBe('浙A33333')
})

test('what makes no sense is refused', async () => {
  const cases: [object, string][] = [
    [{ name: '' }, '请输入姓名'],
    [{ name: '又一个', mobile: '13800005678' }, '该手机号已是会员'],
    [{ name: '车主', car_number: '浙A1' }, '请输入正确车牌号'],
    [{ name: '密码', password_open: 2 }, '请输入扣卡密码'],
    [{ name: '密码', password_open: 2, password: '12a456' }, '密码格式不正确'],
    [{ name: '生日', birthday: '1990-13-01' }, '日期有误'],
    [{ name: '等级', level_id: 999_999 }, '数据不存在'],
    [{ id: ids.王芳, parent_id: ids.王芳 }, '推荐人和会员不能为同一人'],
  ]
  for (const [member, msg] of cases) expect(await shop.reply('/users/post', { id: '', ...member })).toMatchObject({ code: -1, msg })
  const twice = await Promise.all([1, 2].map(() => shop.reply('/users/post', { id: '', name: '同时', mobile: '13500000000' })))
  expect(twice.map(({ code }) => code).sort()).toEqual([-1, 0])
})

test('the deduction password is kept, never shown, and stays while nothing is typed', async () => {
  const id = await add({ name: '密码', password_open: 2, password: '123456' })
  await shop.call('/users/post', { id, password: '', password_open: 2 })
  const [kept] = await db.select().from(users).where(eq(users.id, id))
  expect(kept!.password_hash).not.toBe('')
  expect(JSON.stringify(await info(id))).not.toContain(kept!.password_hash)
})

test('without the right phones are hidden, and each change needs its own', async () => {
  const clerk = await shop.operator()
  expect((await clerk.call('/users', { name: '王芳' })).list[0]!.mobile).toBe('138****5678')
  expect((await clerk.call('/users/exist', { mobile: '13800005678' })).user!.mobile).toBe('138****5678')
  expect((await clerk.reply('/users/post', { id: ids.王芳, remark: '新' })).msg).toBe('您无此权限')
  expect((await clerk.reply('/users/post', { id: ids.王芳, level_id: '' })).msg).toBe('您无此权限')
  expect((await clerk.reply('/users/post', { id: ids.王小芳, parent_id: ids.王芳 })).msg).toBe('您无此权限')
  await shop.call('/users/post', { id: ids.王小芳, parent_id: ids.王芳 })
  expect((await clerk.reply('/users/post', { id: ids.王小芳, parent_id: '' })).msg).toBe('您无此权限')
  expect((await clerk.reply('/users/post', { id: '', name: '新客' })).code).toBe(0)
  expect((await clerk.reply('/users/post', { id: '', name: '朋友', parent_id: ids.王芳 })).msg).toBe('您无此权限')
  expect((await clerk.reply('/users/del', { id: ids.王芳, password: '' })).msg).toBe('您无此权限')
})

test('whoever sells a newcomer a card completes him, until there is something on his account', async () => {
  const seller = await shop.operator('addCard')
  const { users_id: id } = await seller.call('/users/post', { id: '', name: '新客', mobile: '13900009999' })
  const complete = async (extra: object) => (await seller.reply('/users/post', { id, ...extra })).msg
  expect(await complete({ mobile: '13900008888', cars: JSON.stringify([{ license: '浙C12345' }]), parent_id: ids.王芳 })).toBe('')
  expect(await complete({ level_id: gold!.id })).toBe('您无此权限')
  await shop.call('/users/card/post1', { users_id: id, type: 3, money: 5, real_collect: 5 })
  expect(await complete({ mobile: '13900007777' })).toBe('您无此权限')
})

test('another shop knows nothing of these members, a branch shares them', async () => {
  const stranger = await shop.stranger()
  expect((await stranger.call('/users', {})).list).toEqual([])
  for (const path of ['/users/info', '/users/qrcode'] as const)
    expect((await stranger.reply(path, { id: ids.王芳 })).msg).toBe('数据不存在')
  expect((await stranger.reply('/users/post', { id: ids.王芳, name: '偷' })).msg).toBe('数据不存在')
  expect((await stranger.reply('/users/post', { name: '新客', parent_id: ids.王芳 })).msg).toBe('数据不存在')
  expect((await stranger.call('/users/exist', { mobile: '13800005678' })).is_exist).toBe(0)

  const branch = await shop.branch()
  expect((await branch.call('/users/info', { id: ids.王芳 })).user.name).toBe('王芳')
  expect((await branch.reply('/users/post', { id: '', name: '重复', mobile: '13800005678' })).msg).toBe('该手机号已是会员')
})
