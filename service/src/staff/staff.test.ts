import { expect, test } from 'vitest'
import { testShop } from '../platform/testing'

const shop = await testShop()
const jobs = async () => (await shop.call('/job')).list

test('a position keeps what a form leaves out, and stays while somebody holds it', async () => {
  expect(await shop.reply('/job/post', { id: '', name: '  ' })).toMatchObject({ code: -1, msg: '请输入岗位名称' })
  await shop.call('/job/post', { id: '', name: ' 美容师 ', all_open: 2, goods_commission: '5' })
  const [job] = await jobs()
  expect(job!.name).toBe(' 美容师 ')
  await shop.call('/job/post', { id: job!.id, name: '高级美容师' })
  expect((await shop.call('/job/info', { id: job!.id })).job).toMatchObject({ name: '高级美容师', all_open: 2, goods_commission: '5' })

  await shop.call('/staff/post', { name: '苏晴', mobile: '13900000001', job_id: job!.id })
  expect(await shop.reply('/job/del', { id: job!.id })).toMatchObject({ code: -1, msg: '苏晴等员工还在此岗位，请先调整' })
  await shop.call('/staff/del', { id: (await shop.call('/staff/all')).all[0]!.id })
  await shop.call('/job/del', { id: job!.id })
  expect(await jobs()).toEqual([])
})

test('employees: what a form sends is changed and nothing else; lists tell nothing private', async () => {
  await shop.call('/job/post', { name: '店长' })
  const job_id = (await jobs())[0]!.id
  expect(await shop.reply('/staff/post', { name: '何雨', mobile: '1' })).toMatchObject({ code: -1 })
  await shop.call('/staff/post', {
    id: '',
    name: '何雨',
    mobile: '1',
    job_id,
    salary: '',
    birthday: '1995-06-15',
    entry_time: '',
    gender: '2',
    work_type: '',
  })
  const { list, total } = await shop.call('/staff', { page: 1, limit: 30 })
  const { id } = list[0]!
  expect([total, list[0]!.job]).toEqual([1, { id: job_id, name: '店长' }])
  expect(list[0]).not.toHaveProperty('salary')

  await shop.call('/staff/post', { id, is_attendance: 1, work_type: 3 })
  await shop.call('/staff/post', { id, salary: '4500', birthday: '' })
  expect((await shop.call('/staff/info', { id })).staff).toMatchObject({
    name: '何雨',
    gender: 2,
    salary: '4500.00',
    birthday_date: null,
    entry_date: null,
    is_attendance: 1,
    work_type: 3,
    is_subscribe: 1,
  })
  expect(await shop.reply('/staff/post', { id, name: ' ' })).toMatchObject({ code: -1, msg: '请输入姓名' })
})

test('each right opens its own call, and no store reaches into another', async () => {
  const { id, job_id } = (await shop.call('/staff/all')).all[0]!
  const adder = await shop.operator('addStuff')
  expect((await adder.reply('/staff/post', { name: '新人', mobile: '2', job_id })).code).toBe(0)
  for (const [path, sent] of [
    ['/staff/post', { id, name: '改' }],
    ['/staff/del', { id }],
    ['/job/post', { name: '岗' }],
  ] as const) {
    expect(await adder.reply(path, sent)).toMatchObject({ code: -1, msg: '您无此权限' })
  }
  const keeper = await shop.operator('clockStaff')
  await keeper.call('/staff/post', { id, is_attendance: 0, work_type: 0 })
  expect((await keeper.reply('/staff/post', { id, is_attendance: 1, salary: '9000' })).msg).toBe('您无此权限')
  expect((await keeper.call('/staff/info', { id })).staff).not.toHaveProperty('salary')
  const stranger = await shop.stranger()
  expect((await (await shop.operator('consume')).reply('/staff/info', { id })).msg).toBe('您无此权限')
  for (const path of ['/staff/info', '/staff/qrcode', '/staff/del', '/job/del'] as const)
    expect(await stranger.reply(path, { id })).toMatchObject({ code: -1, msg: '数据不存在' })
  expect(await stranger.reply('/staff/post', { name: '外人', mobile: '3', job_id })).toMatchObject({ code: -1, msg: '数据不存在' })
})
