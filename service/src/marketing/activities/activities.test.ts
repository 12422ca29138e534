import { jsonText } from '@velmora/contract/wire'
import { afterEach, expect, test } from 'vitest'
import { audit } from '../../sales/settle/audit'
import { exampleShop } from '../../sales/testing'

const { shop, db, S, G } = await exampleShop()
const minute = (ahead: number) => new Date(Date.now() + ahead * 60_000)
const text = (time: Date) => time.toLocaleString('sv')

afterEach(async () => expect(await db.transaction(audit)).toEqual([]))

const common = { data_id: G, type: 1, price: '150', start_time: text(minute(-60)), end_time: text(minute(60)) }
const seckill = { ...common, price_activity: '90', stock: '3', quota: '', sort: '', base_number: '', freight_id: 0 }
const group = { ...common, price_activity: '100', people_number: '2', quota: '2', prescription: 24, mode: 1, sms_send: '', freight_id: '' }
const bargain = { ...common, price_min: '50', help_max: '40', help_min: '20', display: '1', mode: 2, join_only: 1, help_only: 2 }

test('activities are shown as they were typed, and what makes no sense is refused', async () => {
  const images = jsonText(['/a.png'])
  const { id } = await shop.call('/seckill/post', { ...seckill, images, image_arr: '/b.png,/c.png', success_number: '' })
  expect((await shop.call('/seckill/info', { id })).bargain).toMatchObject({
    ...{ id, data_id: G, data: { name: 'G', price: '150.00', type: 1 }, price: '150.00', price_activity: '90.00', stock: 3, quota: 0 },
    ...{ sort: 100, images: ['/a.png'], image_arr: ['/b.png', '/c.png'], freight_id: 0, freight: null },
    start_time: Math.floor(minute(-60).getTime() / 1000),
  })
  await shop.call('/shop/freight/post', { name: '快递', first_money: '8' })
  const freight_id = (await shop.call('/shop/freight')).list.data.at(-1)!.id
  await shop.call('/collage/post', { ...group, freight_id })
  await shop.call('/collage/post', { ...group, data_id: S, freight_id })
  expect((await shop.call('/collage')).list).toMatchObject([{ freight_id: -1 }, { freight_id, freight: { name: '快递' } }])
  await shop.call('/bargain/post', bargain)
  expect(await shop.call('/bargain')).toMatchObject({ total: 1, list: [{ price_min: '50.00', help_max: '40.00', joining: 0 }] })

  const refusals = [
    [await shop.reply('/seckill/post', { ...seckill, data_id: '' }), '请选择项目商品'],
    [await shop.reply('/seckill/post', { ...seckill, price_activity: '-1' }), '请输入正确的数值'],
    [await shop.reply('/seckill/post', { ...seckill, stock: '2.5' }), '请输入正确的数值'],
    [await shop.reply('/seckill/post', { ...seckill, quota: '4' }), '限购数量不能大于活动商品数量'],
    [await shop.reply('/seckill/post', { ...seckill, end_time: '' }), '请选择结束时间'],
    [await shop.reply('/collage/post', { ...group, end_time: group.start_time }), '结束时间不能小于开始时间'],
    [await shop.reply('/collage/post', { ...group, people_number: '1' }), '成团人数不能少于2人'],
    [await shop.reply('/collage/post', { ...group, prescription: '' }), '请选择有效成团时效'],
    [await shop.reply('/collage/post', { ...group, freight_id: 1 }), '数据不存在'],
    [await shop.reply('/bargain/post', { ...bargain, price_min: '150' }), '最低价不能大于等于原价'],
    [await shop.reply('/bargain/post', { ...bargain, help_min: '41' }), '最高一刀不可小于最低一刀'],
    [await (await shop.operator('secondKillEvent')).reply('/bargain/post', bargain), '您无此权限'],
    [await (await shop.stranger()).reply('/seckill/del', { id }), '数据不存在'],
    [await shop.reply('/bargain/del', { id }), '数据不存在'],
  ] as const
  expect(refusals.map(([{ msg }]) => msg)).toEqual(refusals.map(([, msg]) => msg))
  await shop.call('/seckill/del', { id })
  expect((await shop.call('/seckill')).total).toBe(0)
})
