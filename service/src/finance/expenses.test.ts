import { expect, test } from 'vitest'
import { testShop } from '../platform/testing'

const shop = await testShop()
// A Wednesday.
shop.setTime('2026-03-04T10:00:00')

const items = async (page?: number) => shop.call('/expend/project', { page })

async function addItem(name: string) {
  await shop.call('/expend/project/post', { id: '', name })
  const { total } = await items()
  return (await items(Math.ceil(total / 10))).list.at(-1)!
}

async function employee(name: string) {
  if (!(await shop.call('/job')).list.length) await shop.call('/job/post', { name: '前台' })
  await shop.call('/staff/post', { name, mobile: '1', job_id: (await shop.call('/job')).list[0]!.id })
  return (await shop.call('/staff/all')).all.at(-1)!
}

const rent = await addItem('房租')
const goods = await addItem('耗材')
const cheng = await employee('程蕾')
const everything = { time_type: 5, project_id: '', pay_id: '', start_time: '2000-01-01', end_time: '2200-12-01', staff: '' }

test('an expense needs an amount, and nothing else', async () => {
  for (const [money, msg] of [
    ['', '请输入支出金额'],
    ['-5', '请输入正确的数值'],
    ['1e9', '请输入正确的数值'],
  ]) {
    expect(await shop.reply('/expend/post', { money })).toMatchObject({ code: -1, msg })
  }
  await shop.call('/expend/post', {
    remark: 'null',
    time: '2026-03-04',
    money: '12.5',
    pay_id: '',
    project_id: '',
    staff_id: '',
    is_cost: 1,
    images: '',
  })
  await shop.call('/expend/post', {
    remark: '三月',
    time: '2026-03-01',
    money: '8000',
    pay_id: 4,
    project_id: rent.id,
    staff_id: cheng.id,
    is_cost: 0,
    images: '/uploads/a.png,/uploads/b.png',
  })
  const { list } = await shop.call('/expend', everything)
  const admin = { name: '测试', is_admin: 1 }
  expect(list).toEqual([
    {
      id: expect.any(Number),
      project: null,
      money: '12.50',
      staff: null,
      admin,
      pay_name: '',
      remark: '',
      time_date: '2026-03-04',
      is_cost: 1,
      images: '',
    },
    {
      id: expect.any(Number),
      project: rent,
      money: '8000.00',
      staff: { id: cheng.id, name: '程蕾' },
      admin,
      pay_name: '现金',
      remark: '三月',
      time_date: '2026-03-01',
      is_cost: 0,
      images: '/uploads/a.png,/uploads/b.png',
    },
  ])
  expect((await shop.call('/expend/info', { id: list[1]!.id })).info).toEqual(list[1])
})

test('the book counts and adds up what a period and a filter let through', async () => {
  const he = await employee('何雨')
  for (const expense of [
    { money: '0.10', time: '2026-03-03', project_id: goods.id, staff_id: he.id },
    { money: '0.20', time: '2026-02-28', project_id: goods.id, pay_id: 1 },
    { money: '99', time: '2025-12-31', project_id: rent.id, staff_id: cheng.id },
  ])
    await shop.call('/expend/post', expense)

  for (const [sent, total, total_money] of [
    [{ time_type: 1 }, 1, '12.50'],
    [{ time_type: 2 }, 1, '0.10'],
    [{ time_type: 3 }, 2, '12.60'],
    [{ time_type: 4 }, 3, '8012.60'],
    [everything, 5, '8111.80'],
    [{ time_type: 5, start_time: '', end_time: '', project_id: goods.id, pay_id: 1 }, 1, '0.20'],
    [{ time_type: 5, start_time: '2026-02-28', end_time: '2026-03-01' }, 2, '8000.20'],
    [{ time_type: 5, end_time: '2026-02-28', limit: 1, page: 2 }, 2, '99.20'],
    [{ time_type: 5, staff: '程蕾' }, 2, '8099.00'],
    [{ time_type: 4, staff: '程蕾' }, 1, '8000.00'],
    [{ time_type: 1, staff: '程蕾' }, 0, '0.00'],
  ] as const) {
    expect(await shop.call('/expend', sent), JSON.stringify(sent)).toMatchObject({ total, total_money })
  }
})

test('expenses keep the names of an item and an employee that are gone', async () => {
  await shop.call('/expend/project/post', { id: rent.id, name: '门店房租' })
  await shop.call('/expend/project/del', { id: rent.id })
  await shop.call('/staff/del', { id: cheng.id })
  expect((await items()).list).toEqual([goods])
  const { list } = await shop.call('/expend', { ...everything, staff: '程蕾' })
  expect(list.map(({ project, staff }) => [project!.name, staff!.name])).toEqual([
    ['门店房租', '程蕾'],
    ['门店房租', '程蕾'],
  ])
  expect(await shop.reply('/expend/post', { money: 1, project_id: rent.id })).toMatchObject({ code: -1, msg: '数据不存在' })
})

test('items come ten to a page', async () => {
  expect(await shop.reply('/expend/project/post', { name: ' ' })).toMatchObject({ code: -1, msg: '请输入支出项目' })
  expect(await shop.reply('/expend/project/post', { name: goods.name })).toMatchObject({ code: -1, msg: '该支出项目已存在' })
  await shop.call('/expend/project/post', goods)
  for (let i = 1; i <= 10; i++) await addItem(`第${i}项`)
  expect([(await items()).list.length, (await items(2)).list.map(({ name }) => name)]).toEqual([10, ['第10项']])
})

test('each right opens its own call, and no store reaches into another', async () => {
  const { id } = (await shop.call('/expend', everything)).list[0]!
  const refused = { code: -1, msg: '您无此权限' }
  const keeper = await shop.operator('paySetting')
  expect(await keeper.reply('/expend/del', { id })).toMatchObject(refused)
  // Nobody takes money out unnamed.
  await keeper.call('/expend/post', { money: 300 })
  expect((await shop.call('/expend', { time_type: 1 })).list[0]).toMatchObject({ staff: null, admin: { is_admin: 0 } })
  const other = await shop.operator('profitTg')
  for (const [path, sent] of [
    ['/expend', everything],
    ['/expend/info', { id }],
    ['/expend/post', { money: 1 }],
    ['/expend/project', {}],
    ['/expend/project/post', { name: '餐费' }],
    ['/expend/project/del', { id: goods.id }],
  ] as const) {
    expect(await other.reply(path, sent), path).toMatchObject(refused)
  }

  for (const away of [await shop.branch(), await shop.stranger()]) {
    expect(await away.call('/expend', everything)).toMatchObject({ list: [], total: 0, total_money: '0.00' })
    for (const [path, sent] of [
      ['/expend/info', { id }],
      ['/expend/del', { id }],
      ['/expend/post', { money: 1, project_id: goods.id }],
      ['/expend/post', { money: 1, staff_id: cheng.id }],
      ['/expend/project/del', { id: goods.id }],
    ] as const) {
      expect(await away.reply(path, sent), path).toMatchObject({ code: -1, msg: '数据不存在' })
    }
  }
  await (await shop.operator('expenditureeletion')).call('/expend/del', { id })
  expect(await shop.reply('/expend/del', { id })).toMatchObject({ code: -1, msg: '数据不存在' })
  expect((await shop.call('/expend', everything)).total).toBe(5)
})
