import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { eq } from 'drizzle-orm'
import { afterAll, expect, test, vi } from 'vitest'
import { acts, handlers, routes } from '../../areas'
import { sms_signature } from '../../messaging/schema'
import { openHttp } from '../http/http'
import { logError } from '../log'
import { runJobs } from '../schedule'
import { testShop } from '../testing'
import { deskKeyFile, readDeskKey } from './desk-routes'
import { providers } from './providers'
import { followReviews } from './reviews'
import { review } from './schema'

const shop = await testShop()
const { db } = shop.service
const dataDir = mkdtempSync(join(tmpdir(), 'velmora-'))
const service = { ...shop.service, outside: providers(db, {}), deskKey: readDeskKey(dataDir) }
const http = openHttp(service, handlers, acts, routes)
afterAll(async () => {
  await http.close()
  rmSync(dataDir, { recursive: true })
})

test('the key outlives the service, and only its owner reads it', () => {
  expect(readDeskKey(dataDir)).toBe(service.deskKey)
  expect(statSync(deskKeyFile(dataDir)).mode & 0o777).toBe(0o600)
})

const headers = { cookie: '' }
const get = (url: string) => http.inject({ url, headers })
const post = (url: string, payload: object) => http.inject({ method: 'POST', url, payload, headers })

test('whoever has the key decides what stores ask for, but nobody has paid there or reads messages', async () => {
  expect((await get(`/desk?key=${service.deskKey}`)).body).toContain('密钥')
  expect((await get('/desk/reviews')).statusCode).toBe(404)
  expect((await post('/desk', { key: 'test' })).statusCode).toBe(403)
  headers.cookie = String((await post('/desk', { key: service.deskKey })).headers['set-cookie']).split(';')[0]!
  // Else a proxy may keep it, and show it to strangers.
  expect((await get('/desk/reviews')).headers['cache-control']).toBe('no-store')
  const { body } = await get('/desk')
  for (const word of ['沙箱', 'id="charges"', 'id="messages"', 'id="printer"']) expect(body).not.toContain(word)
  for (const path of ['messages', 'charges', 'printers/1', 'captcha/1']) {
    for (const place of ['/desk', '/sandbox']) expect((await get(`${place}/${path}`)).statusCode).toBe(404)
  }

  const papers = { company_name: '悦己', no: '9133', name: '周敏', id_number: '3301', mobile: '13800000000', content: '样例' }
  const pictures = { image: '/uploads/1.png', id_card_front: '/2', id_card_back: '/3', id_card_hold: '/4' }
  await shop.call('/sms/signature/form', { ...papers, ...pictures })
  await runJobs(service, [followReviews])
  const [asked] = (await get('/desk/reviews')).json().list
  expect(asked).toMatchObject({ kind: '短信签名', store: '测试店', papers: true })
  expect((await get(`/desk/review/${asked.id}`)).json()).toMatchObject({ 公司: '悦己', 营业执照: '/uploads/1.png' })
  await post(`/desk/review/${asked.id}`, { status: 'approved', granted: '悦己美发' })
  expect(await db.select().from(sms_signature).where(eq(sms_signature.signature, '悦己美发'))).toMatchObject([{ status: 2 }])
})

test('a merchant account is not approved before its keys are in place', async () => {
  await db.insert(review).values({ store_id: shop.store, kind: '支付开户', source_id: shop.store, text: '悦己' })
  await followReviews.run(service)
  const [asked] = (await get('/desk/reviews')).json().list
  const { statusCode, body } = await post(`/desk/review/${asked.id}`, { status: 'approved' })
  expect([statusCode, body]).toEqual([409, expect.stringContaining(`${shop.store}.json`)])
  expect((await post(`/desk/review/${asked.id}`, { status: 'refused' })).statusCode).toBe(200)
})

test('the latest faults stand there once each, but not what happens every day', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  for (const where of ['payment 7', 'WeChat', 'payment 8_a1']) logError(where, new Error('is away'))
  logError('a charge', new Error('is refused'), true)
  log.mockRestore()
  expect((await get('/desk/faults')).json().list.slice(0, 2)).toMatchObject([
    { fault: 'payment …: is away', times: 2 },
    { fault: 'WeChat: is away', times: 1 },
  ])
})

test('the provider, not the page, decides on texts; without one they come back', async () => {
  await shop.call('/sms/temp/post', { type: 1, name: '上新', content: '新品到店', remark: '通知' })
  await runJobs({ ...service, now: () => new Date(Date.now() + 90_000) }, [followReviews])
  expect((await shop.call('/sms/temp')).list).toMatchObject([
    { status: 3, reason: '短信未开通，服务缺少设置：SMS_ACCESS_ID、SMS_ACCESS_SECRET、SMS_SIGNATURE、SMS_TEMPLATES' },
  ])
})
