import { eq } from 'drizzle-orm'
import { expect, test, vi } from 'vitest'
import { z } from 'zod'
import { calls } from './calls'
import { openHttp } from './http'
import { attempts, settings } from './schema'
import { readSetting, saveSetting } from './settings'
import { refuse } from './shop'
import { testShop } from './testing'

const shop = await testShop()

interface ProbeCalls {
  '/probe': { sent: { n: number }; data: { total: number } }
  '/probe/read': { sent: undefined; data: null }
  '/probe/admin': { sent: undefined; data: null }
}

const probe = openHttp(
  shop.service,
  calls<ProbeCalls>({
    '/probe': {
      writes: true,
      right: 'addCard',
      input: z.object({ n: z.number() }),
      async run(shop, { n }) {
        const { total } = await readSetting(shop, 'probe', { total: 0 })
        await saveSetting(shop, 'probe', { total: total + n })
        if (n === 13) refuse('不行')
        return { total: total + n }
      },
    },
    '/probe/read': {
      async run({ tx }) {
        await tx.delete(settings).where(eq(settings.key, 'secret'))
        return null
      },
    },
    '/probe/admin': { admin: true, run: () => null },
  }),
)

async function post(path: string, body: object, headers: Record<string, string> = {}) {
  const reply = await probe.inject({ method: 'POST', url: `/api${path}`, payload: body, headers: { apitoken: shop.token, storeid: String(shop.store), ...headers } })
  return reply.json()
}

const total = async () => (await shop.service.db.select().from(settings).where(eq(settings.key, 'probe')))[0]?.value.total

test('a call without a valid sign-in, for a foreign store or without the right is refused and changes nothing', async () => {
  const stranger = await shop.stranger()
  const operator = await shop.operator('mobile')
  const cases = [
    [{ apitoken: '' }, -999],
    [{ apitoken: 'made up' }, -999],
    [{ storeid: String(stranger.store) }, -3],
    [{ apitoken: operator.token }, -1],
  ] as const
  for (const [headers, code] of cases) expect((await post('/probe', { n: 1 }, headers)).code).toBe(code)
  expect((await post('/probe/admin', {}, { apitoken: operator.token })).msg).toBe('您无此权限')
  expect(await total()).toBeUndefined()
})

test('a refusal undoes what the call did; a reading call cannot write, and the log says why without what was sent', async () => {
  expect(await post('/probe', { n: 13 })).toMatchObject({ code: -1, msg: '不行' })
  const log = vi.spyOn(console, 'error').mockReturnValue()
  expect((await post('/probe/read', {})).code).toBe(-2)
  const said = String(log.mock.calls)
  expect(said).toContain('POST /api/probe/read: cannot execute DELETE in a read-only transaction')
  expect(said).not.toContain('secret')
  expect(await total()).toBeUndefined()
})

test('a post with the same key is carried out once, however many arrive at the same time', async () => {
  const again = () => post('/probe', { n: 5 }, { 'request-key': 'a' })
  const replies = await Promise.all([again(), again(), again()])
  for (const reply of replies) expect(reply).toEqual(replies[0])
  expect(replies[0].data.total).toBe(5)
  expect(await total()).toBe(5)

  expect((await post('/probe', { n: 6 }, { 'request-key': 'a' })).msg).toContain('已经保存成功')
  expect(await total()).toBe(5)

  // A bill that was opened in another store.
  expect((await post('/probe', { n: 5 }, { 'request-key': `${shop.store + 1}-a` })).msg).toContain('门店已切换')

  // A refused post frees its key.
  await post('/probe', { n: 13 }, { 'request-key': 'b' })
  expect((await post('/probe', { n: 1 }, { 'request-key': 'b' })).data.total).toBe(6)
})

test('a path with a blank at its end reaches the same call', async () => {
  expect((await post('/probe%20', { n: 0 })).code).toBe(0)
})

test('people behind a proxy on this machine are told apart by the limits', async () => {
  for (const address of ['203.0.113.7', '203.0.113.8']) await shop.call('/captcha', undefined, { 'x-forwarded-for': address })
  expect(await shop.service.db.select({ key: attempts.key, count: attempts.count }).from(attempts)).toEqual([
    { key: 'captcha 203.0.113.7', count: 1 },
    { key: 'captcha 203.0.113.8', count: 1 },
  ])
})
