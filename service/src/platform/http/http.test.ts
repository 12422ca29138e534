import fs from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { gunzipSync } from 'node:zlib'
import { day } from '@velmora/contract/time'
import { eq, sql } from 'drizzle-orm'
import { afterAll, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { connect } from '../database/database'
import { days, id, lines, page, text } from '../input'
import { attempts, request_keys, settings } from '../schema'
import { readSetting, saveSetting } from '../settings'
import { refuse } from '../shop'
import { copyDatabase, testShop } from '../testing'
import { calls } from './calls'
import { openHttp } from './http'
import { limitWriting, lineOf } from './limits'
import { digest } from './session'

const shop = await testShop()

interface ProbeCalls {
  '/probe/steps': { sent: { text: string }; data: string }
  '/probe/list': { sent: { ids?: number[]; days?: number; name?: string; limit?: number }; data: unknown }
  '/probe': { sent: { n: number; money?: string }; data: { total: number } }
  '/probe/read': { sent: undefined; data: null }
  '/probe/admin': { sent: undefined; data: null }
}

/** The keys under which the outside world would have been asked. */
const asked: string[] = []

const probe = openHttp(
  shop.service,
  calls<ProbeCalls>({
    '/probe': {
      writes: true,
      right: 'addCard',
      input: z.object({ n: z.number(), money: z.string().optional() }),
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
    '/probe/steps': {
      writes: true,
      input: z.object({ text: z.string() }),
      async steps(steps, { text }) {
        asked.push(steps.key)
        await sleep(50)
        if (text === 'refused') refuse('不行')
        if (text === 'cut off' && asked.length === 1) throw new Error('killed')
        return `${text} ${asked.length}`
      },
    },
    '/probe/list': {
      input: z.object({ ids: lines(id).optional(), days: days.optional(), name: text(20).optional(), limit: page.limit }),
      run: ({ tx }, sent) => tx.execute(sql`select ${JSON.stringify(sent)}::jsonb as sent`).then(({ rows }) => rows[0]!.sent),
    },
    '/probe/admin': { admin: true, run: () => null },
  }),
)

afterAll(() => probe.close())

async function post(path: string, body: object, headers: Record<string, string> = {}) {
  const reply = await probe.inject({
    method: 'POST',
    url: `/api${path}`,
    payload: body,
    headers: { apitoken: shop.token, storeid: String(shop.store), ...headers },
  })
  return reply.json()
}

const total = async () => (await shop.service.db.select().from(settings).where(eq(settings.key, 'probe')))[0]?.value.total

test('a call without a valid sign-in, for a foreign store or without the right is refused and changes nothing', async () => {
  const stranger = await shop.stranger()
  const branch = await shop.branch()
  const operator = await shop.operator('mobile')
  const cases = [
    [{ apitoken: '' }, -999],
    [{ apitoken: 'made up' }, -999],
    [{ storeid: String(stranger.store) }, -3],
    [{ apitoken: operator.token }, -1],
    [{ apitoken: operator.token, storeid: String(branch.store) }, -3],
  ] as const
  for (const [headers, code] of cases) expect((await post('/probe', { n: 1 }, headers)).code).toBe(code)
  expect((await post('/probe/admin', {}, { apitoken: operator.token })).msg).toBe('您无此权限')
  expect(await total()).toBeUndefined()
})

test('a refusal undoes what the call did; a reading call cannot write, and the log says why without what was sent', async () => {
  expect(await post('/probe', { n: 13 })).toMatchObject({ code: -1, msg: '不行' })
  const log = vi.spyOn(console, 'error').mockReturnValue()
  expect((await post('/probe/read', {})).code).toBe(-2)
  const logged = String(log.mock.calls)
  expect(logged).toContain('POST /api/probe/read: cannot execute DELETE in a read-only transaction')
  expect(logged).not.toContain('secret')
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

test('a form that was given up books nothing any more, late posts included; or it hears what it had booked', async () => {
  const keys = { early: `${shop.store}-early`, late: `${shop.store}-late` }
  expect(await shop.call('/form/giveBack', { key: keys.early })).toEqual({})
  expect((await post('/probe', { n: 1 }, { 'request-key': keys.early })).code).toBe(-1)

  const { data } = await post('/probe', { n: 1, money: '100.00' }, { 'request-key': keys.late })
  const earlier = { time: expect.stringMatching(/^\d\d:\d\d$/), money: '100.00', data }
  expect(await shop.call('/form/giveBack', { key: keys.late })).toEqual({ earlier })
  // Whatever else the form posts, too.
  expect(await post('/probe/steps', { text: 'one' }, { 'request-key': keys.late })).toMatchObject({
    code: -1,
    data: { reason: 'booked', earlier },
  })
  expect(await shop.call('/form/giveBack', { key: keys.early })).toEqual({})
})

test('a path with a blank at its end reaches the same call', async () => {
  expect((await post('/probe%20', { n: 0 })).code).toBe(0)
})

test('the service is well while its database can be written and its disk has room', async () => {
  const { dataDir } = shop.service
  const status = async (databaseDir?: string, db = shop.service.db) => {
    const http = openHttp({ ...shop.service, databaseDir, db }, {})
    const { statusCode } = await http.inject('/api/health')
    await http.close()
    return statusCode
  }
  expect(await status(dataDir)).toBe(200)
  const disk = await fs.statfs(dataDir)
  const full = vi.spyOn(fs, 'statfs').mockImplementation(async dir => (dir === dataDir ? { ...disk, bavail: 0 } : disk))
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // With the database on another disk or machine, shops go on selling.
  expect([await status(dataDir), await status('/elsewhere'), await status()]).toEqual([503, 200, 200])
  expect(String(log.mock.calls)).toContain('only 0 MB left')
  log.mockClear()
  full.mockRestore()

  // A server elsewhere whose disk is full still changes rows that it has.
  const url = await copyDatabase()
  await shop.service.db.execute(sql.raw(`alter database ${/test_\w+/.exec(url)} set temp_file_limit = 0`))
  const db = connect(url, 1)
  expect(await status(undefined, db)).toBe(503)
  expect(String(log.mock.calls)).toContain('temp_file_limit')
  await db.close()
  log.mockRestore()
})

test('a long reply travels compressed where the phone can read it', async () => {
  const ids = Array.from({ length: 500 }, (_, i) => 1_000_000 + i)
  const ask = (headers = {}) =>
    probe.inject({ method: 'POST', url: '/api/probe/list', payload: { ids }, headers: { apitoken: shop.token, ...headers } })
  const [plain, small] = [await ask(), await ask({ 'accept-encoding': 'gzip, deflate, br' })]
  expect(small.rawPayload.length).toBeLessThan(plain.rawPayload.length / 2)
  expect(gunzipSync(small.rawPayload).toString()).toBe(plain.payload)
})

test('people behind a proxy on this machine are told apart by the limits; one that nobody has named, or that keeps them to itself, is reported', async () => {
  for (const address of ['203.0.113.7', '203.0.113.8']) await shop.call('/captcha', undefined, { 'x-forwarded-for': address })
  expect(await shop.service.db.select({ key: attempts.key, count: attempts.count }).from(attempts)).toEqual([
    { key: '/captcha 203.0.113.7', count: 1 },
    { key: '/captcha 203.0.113.8', count: 1 },
  ])
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // A monitor on this machine asks by way of the proxy, too.
  for (const [remoteAddress, asking] of [
    ['127.0.0.1', '203.0.113.7'],
    ['127.0.0.1', '127.0.0.1'],
    ['192.0.2.9', '203.0.113.7'],
  ])
    await shop.http.inject({ url: '/api/health', remoteAddress, headers: { 'x-forwarded-for': asking } })
  for (const origin of ['https://shop.example', 'https://localhost', 'http://192.0.2.1:8080'])
    await shop.http.inject({ url: '/api/health', headers: { origin } })
  expect(log.mock.calls).toEqual([
    [expect.stringContaining('PROXIES does not name this proxy: 192.0.2.9')],
    [expect.stringContaining('This proxy does not pass on X-Forwarded-For: 127.0.0.1')],
  ])
  log.mockRestore()
})

test.each([
  ['203.0.113.7', '203.0.113.7'],
  ['::ffff:203.0.113.7', '203.0.113.7'],
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2'],
  ['2001:db8::6', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
])('the limits count %s as %s', (address, line) => expect(lineOf(address)).toBe(line))

test('a post of several steps is carried out once too; a refusal frees its key, and what was cut off runs again under the same number', async () => {
  const send = (text: string, key: string) => post('/probe/steps', { text }, { 'request-key': key })
  const replies = await Promise.all([send('one', 's'), send('one', 's'), send('one', 's')])
  expect(replies.map(({ data }) => data)).toEqual(['one 1', 'one 1', 'one 1'])
  expect((await send('two', 's')).msg).toContain('已经保存成功')

  asked.length = 0
  expect((await send('refused', 'r')).msg).toBe('不行')
  expect((await send('three', 'r')).data).toBe('three 2')

  asked.length = 0
  vi.spyOn(console, 'error').mockReturnValueOnce()
  expect((await send('cut off', 'c')).code).toBe(-2)
  expect((await send('changed', 'c')).msg).toContain('没有完成')
  expect((await send('cut off', 'c')).data).toBe('cut off 2')
  expect(asked[0]).toBe(asked[1])

  // Nobody guesses a password from what is kept.
  const kept = JSON.stringify(await shop.service.db.select().from(request_keys))
  expect(kept).not.toContain(digest(JSON.stringify({ text: 'cut off' })))
})

test('what no column could hold is refused or put right, and stays out of the log', async () => {
  const log = vi.spyOn(console, 'error').mockClear()
  const raw = (payload: string, headers = {}) =>
    probe
      .inject({
        method: 'POST',
        url: '/api/probe/list',
        payload,
        headers: { 'content-type': 'application/json', apitoken: shop.token, ...headers },
      })
      .then(reply => reply.json())
  const cases: [string, string][] = [
    ['{"ids":', '数据格式有误'],
    [JSON.stringify({ name: 'x'.repeat(3_000_000) }), '提交的内容过大'],
    [JSON.stringify({ ids: Array(501).fill(1) }), '一次最多500条'],
    ['{"days":999999999}', '请输入正确的数值'],
  ]
  for (const [body, msg] of cases) expect(await raw(body)).toMatchObject({ code: -1, msg })
  expect(await raw('{}', { storeid: 'abc' })).toMatchObject({ code: -1 })
  expect((await raw('{"name":"a\\u0000b\\ud83d","limit":100000}')).data).toMatchObject({ name: 'ab\ufffd', limit: 1000 })
  // Whoever is nobody is told so before his body is read.
  expect(await raw('{"ids":', { apitoken: 'made up' })).toMatchObject({ code: -999 })
  expect(log).not.toHaveBeenCalled()
})

test('a chain that would fill the disk is stopped until tomorrow, and nobody else', async () => {
  const [branch, stranger] = [await shop.branch(), await shop.stranger()]
  const write = async ({ reply }: typeof branch) => (await reply('/suggestion/post', { content: 'x'.repeat(1000), img: '' })).msg
  const onDay = (days: number) => shop.setTime(new Date(Date.now() + days * day).toISOString())
  onDay(1)
  limitWriting(shop.store, 2 * 2 ** 30 - 5500, shop.service.now())
  expect([await write(branch), await write(shop), await write(stranger)]).toEqual(['', '今天保存的内容过多，请明天再试', ''])
  onDay(2)
  expect(await write(shop)).toBe('')
  onDay(0)
})

test('a path of thousands of blanks keeps nobody waiting', async () => {
  const start = performance.now()
  expect((await probe.inject({ url: `/${'%20'.repeat(50_000)}x` })).statusCode).toBe(404)
  expect(performance.now() - start).toBeLessThan(1000)
})

test('a sign-in ends after 30 days', async () => {
  const clerk = await shop.operator()
  shop.setTime(new Date(Date.now() + 31 * day).toISOString())
  expect((await clerk.reply('/menu/tree')).code).toBe(-999)
})
