import { ApiResultCode } from '@velmora/contract/wire'
import { expect, test, vi } from 'vitest'
import { ReactiveEffect } from 'vue'
import { get, post } from './http'

test('a post that may have been booked bears the same key when it is sent again', async () => {
  const replies = [
    () => Promise.reject(new Error('no network')),
    ApiResultCode.broken,
    ApiResultCode.refused,
    ApiResultCode.ok,
    ApiResultCode.ok,
  ]
  const keys: string[] = []
  vi.stubGlobal('fetch', async (_: string, { headers }: { headers: Record<string, string> }) => {
    keys.push(headers['Request-Key']!)
    const code = replies.shift()
    return typeof code === 'function' ? code() : new Response(JSON.stringify({ code, msg: '', data: null }))
  })
  for (let i = 0; i < 5; i++) await post('/users/adjust', { add: 10 })
  const [first, second, third, fourth, fifth] = keys
  expect([second, third]).toEqual([first, first])
  expect(new Set([third, fourth, fifth]).size).toBe(3)
})

test.each([
  ['a gateway’s message', '{"message":"upstream timed out"}', 502],
  ['the sign-in page of a Wi-Fi', '<html>welcome</html>', 200],
  ['nothing', 'null', 200],
])('%s is no reply: nobody reads that something was saved, and the key is kept', async (_, body, status) => {
  const keys: string[] = []
  vi.stubGlobal('fetch', async (_: string, { headers }: { headers: Record<string, string> }) => {
    keys.push(headers['Request-Key']!)
    return new Response(body, { status })
  })
  const save = async () => (await post('/users/adjust', { add: body })) || undefined
  expect((await save())?.data).toMatchObject({ code: ApiResultCode.transport, msg: '网络错误，请检查网络！！！' })
  await save()
  expect(keys[0]).toBe(keys[1])
})

test('a field that is absent is not sent', async () => {
  const fetch = vi.fn(async () => new Response('{"code":0}'))
  vi.stubGlobal('fetch', fetch)
  await get('/edition', { a: 1, b: undefined })
  expect(String(fetch.mock.lastCall)).toContain('/edition?a=1,')
})

test('to whoever asks by what is on the screen, another call changes nothing', () => {
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const asking = new ReactiveEffect(() => post('/users'))
  asking.scheduler = () => {}
  void asking.run()
  void post('/users/warning/count')
  expect(asking.dirty).toBe(false)
})
