import { ApiResultCode } from '@velmora/contract/wire'
import { expect, test, vi } from 'vitest'
import { post } from './http'

test('a post that may have been booked bears the same key when it is sent again', async () => {
  const replies = [() => Promise.reject(new Error('no network')), ApiResultCode.broken, ApiResultCode.refused, ApiResultCode.ok, ApiResultCode.ok]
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
