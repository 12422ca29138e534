import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { day } from '@velmora/contract/time'
import { eq } from 'drizzle-orm'
import { expect, test, vi } from 'vitest'
import { suggestion } from '../members/schema'
import { projectDir } from '../platform/config'
import { admin, store } from '../platform/schema'
import { testShop } from '../platform/testing'
import { job, staff } from '../staff/schema'
import { mailMembers } from './member-mail'
import { setContact } from './notices'
import { news } from './schema'

const shop = await testShop()
const { db } = shop.service
const info = async (who = shop) => (await who.call('/store/info')).info

test('the profile saves the fields that come, and nothing else', async () => {
  const sent = { nickname: '悦容', address: '滨江路 8 号', work_start: '09:30', work_end: '', supplier_id: 116, mobile: '1' }
  await shop.call('/edit/profile', sent)
  const saved = await info()
  expect(saved).toMatchObject({ nickname: '悦容', address: '滨江路 8 号', work_end: 0, supplier_id: 0, mobile: '13800000000' })
  expect(new Date(Number(saved.work_start) * 1000).toTimeString()).toMatch(/^09:30:00/)
  await shop.call('/edit/profile', { nickname: '悦容美容' })
  expect(await info()).toMatchObject({ nickname: '悦容美容', address: '滨江路 8 号' })
  expect((await shop.reply('/edit/profile', { work_start: '25:00' })).msg).toBe('请选择正确的时间')
  expect((await shop.reply('/edit/profile', { qrcode_order: 1 } as object)).code).toBe(-1)
})

test('an operator saves the profile by right, and never the address to which members are mailed', async () => {
  await shop.call('/edit/profile', { email: 'boss@example.com' })
  const operator = await shop.operator('shopInfo')
  await operator.call('/edit/profile', { ...(await info()), work_start: '10:00', work_end: '' })
  // Whoever changes nothing needs no right.
  await (await shop.operator('cash')).call('/edit/profile', { ...(await info()), work_start: '10:00', work_end: '' })
  expect((await operator.reply('/edit/profile', { email: 'thief@example.com' })).msg).toBe('您无此权限')
  expect((await (await shop.operator('cash')).reply('/edit/profile', { nickname: '别人' })).msg).toBe('您无此权限')
  const promoter = await shop.operator('recommendReturn')
  await promoter.call('/edit/profile', { share_image: '/uploads/a.png' })
  expect((await info()).share_image).toBe('/uploads/a.png')
  expect((await operator.reply('/edit/profile', { share_image: '' })).msg).toBe('您无此权限')
  expect(await info()).toMatchObject({ nickname: '悦容美容', email: 'boss@example.com' })
})

test('only a store on its first day gets the guide, until somebody has seen it, and no owner who looks in', async () => {
  expect((await info()).first).toBe(1)
  expect((await (await shop.branch()).call('/store/info')).info.first).toBe(0)
  await shop.call('/setting/post', { key: 'guide', seen: 1 })
  expect((await info()).first).toBe(0)
  await shop.call('/setting/post', { key: 'guide', seen: 0 })
  await db
    .update(store)
    .set({ created_at: new Date(Date.now() - day) })
    .where(eq(store.id, shop.store))
  expect((await info()).first).toBe(0)
})

test('notices count until they are read', async () => {
  await db.insert(news).values([
    { title: '新年放假', content: '<p>初八恢复服务</p>' },
    { title: '旧公告', content: '', created_at: new Date('2020-01-01') },
  ])
  const waiting = async () => (await shop.call('/store/info')).system_notice
  expect(await waiting()).toBe(1)
  const [notice] = (await shop.call('/news')).list
  expect(notice!.title).toBe('新年放假')
  expect((await shop.call('/news/info', { id: notice!.id })).info.content).toBe('<p>初八恢复服务</p>')
  expect(await waiting()).toBe(0)
})

test('every service has its films, and the contact that whoever runs it has entered', async () => {
  const { video } = await shop.call('/video')
  expect(video.length).toBeGreaterThan(10)
  for (const { url, thumbnail } of video)
    for (const file of [url, thumbnail]) expect(existsSync(join(projectDir, 'app/public', file)), file).toBe(true)
  expect((await shop.call('/video', { type: 'my' })).video).toMatchObject([{ remarks: '完善门店资料' }])

  expect((await shop.call('/setting/app')).app).toEqual({ contact_customer: '', tel: '' })
  await shop.inside(shop => setContact.run(shop, { name: '小悦 <店>', code: 'https://work.weixin.example/u/1', tel: 'xiaoyue' } as never))
  const { contact_customer, tel } = (await shop.call('/setting/app')).app
  expect(tel).toBe('xiaoyue')
  expect(atob(contact_customer.split(',')[1]!)).toContain('&#60;')
})

test('whoever signs in as an employee is known with his job', async () => {
  const [position] = await db.insert(job).values({ store_id: shop.store, name: '美容师' }).returning()
  const [employee] = await db.insert(staff).values({ store_id: shop.store, name: '陈静', job_id: position!.id }).returning()
  const operator = await shop.operator()
  expect((await operator.call('/store/info')).tokenInfo.staff).toBe('')
  await db.update(admin).set({ staff_id: employee!.id }).where(eq(admin.id, operator.id))
  expect((await operator.call('/store/info')).tokenInfo.staff).toEqual({ id: employee!.id, name: '陈静', job_id: position!.id })
})

test("a member's feedback is settled with a remark, by his store alone", async () => {
  const { users_id } = await shop.call('/users/post', { name: '李娜', mobile: '13812345678' })
  const [message] = await db.insert(suggestion).values({ store_id: shop.store, users_id, content: '空调太冷' }).returning()
  const operator = await shop.operator('memberFeedback')
  expect((await shop.call('/store/info')).users_suggest).toBe(1)
  expect((await operator.call('/users/suggestion', { status: 1 })).list).toMatchObject([
    { content: '空调太冷', user: { mobile: '138****5678' } },
  ])
  const settle = { id: message!.id, remark: '已调高', type: 5 }
  expect((await (await shop.stranger()).reply('/users/warning/clear', settle)).code).toBe(-1)
  expect((await (await shop.operator('cash')).reply('/users/warning/clear', settle)).msg).toBe('您无此权限')
  await operator.call('/users/warning/clear', settle)
  expect((await operator.call('/users/suggestion/info', { id: message!.id })).info).toMatchObject({
    status: 2,
    remark: '已调高',
    user: { mobile: '13812345678' },
  })
  expect((await shop.call('/store/info')).users_suggest).toBe(0)
})

test('members are mailed each night, once; a list that cannot be delivered is marked', async () => {
  const { users_id } = await shop.call('/users/post', { name: '=1+1', mobile: '13900000000' })
  await shop.call('/product/post', { name: '洗吹', type: 2, price: '30' })
  const [item] = (await shop.call('/product', {})).list
  const payment_method = JSON.stringify([{ id: 4, money: 90 }])
  const product = JSON.stringify([{ id: item!.id, number: 3 }])
  await shop.call('/users/card/post1', { users_id, type: 2, product, money: '90', real_collect: '90', payment_method })
  await (await shop.stranger()).call('/users/post', { name: '别家的' })
  const send = vi.spyOn(shop.service.outside, 'send')
  await mailMembers.run(shop.service)
  const [mail] = send.mock.calls[0]!
  expect(mail).toMatchObject({ kind: 'mail', to: 'boss@example.com' })
  expect(mail.attachment!.content.toString()).toMatch(/李娜","13812345678".*\r\n"'=1\+1","13900000000","",0.00,"洗吹3次".*\r\n$/)
  expect((await shop.call('/store/reward_count')).export_task).toBe(0)
  await mailMembers.run(shop.service)
  expect(send).toHaveBeenCalledTimes(1)
  send.mockRejectedValueOnce(new Error('no such address'))
  await mailMembers.run({ ...shop.service, now: () => new Date(Date.now() + day) })
  expect((await shop.call('/store/reward_count')).export_task).toBe(1)
})
