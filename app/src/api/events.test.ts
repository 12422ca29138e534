import { ApiResultCode } from '@velmora/contract/wire'
import { expect, test, vi } from 'vitest'
import { storage } from '@/platform/storage'
import { followEvents } from './events'

test('hears what the service says, however it is cut, until the user signs out', async () => {
  storage.set('user_token', 'token')
  storage.set('id', 1001)
  let say!: (text: string) => void
  const cancel = vi.fn()
  const body = new ReadableStream({ start: stream => void (say = text => stream.enqueue(new TextEncoder().encode(text))), cancel })
  const ask = vi.fn(async () => ({ headers: new Headers({ 'Content-Type': 'text/event-stream' }), body }))
  vi.stubGlobal('fetch', ask)

  const heard: string[] = []
  const arrived = ({ text }: { text: string }) => void heard.push(text)
  void followEvents(arrived)
  void followEvents(arrived)
  await vi.waitFor(() => expect(ask).toHaveBeenCalledWith('/api/events', { headers: { ApiToken: 'token', StoreId: '1001' } }))
  say(':\n\ndata: {"text":"微信收款')
  say('"}\n\ndata: {"text":"新的预约"}\n\n')
  await vi.waitFor(() => expect(heard).toEqual(['微信收款', '新的预约']))

  storage.set('user_token', '')
  say('data: {"text":"不该听到"}\n\n')
  await vi.waitFor(() => expect(cancel).toHaveBeenCalled())
  expect(heard).toHaveLength(2)
  expect(ask).toHaveBeenCalledTimes(1)
})

test('a phone whose user may no longer sign in shows nothing more, though nobody touches it', async () => {
  storage.set('user_token', 'dismissed')
  const ask = vi.fn(
    async () => new Response(JSON.stringify({ code: ApiResultCode.signInExpired }), { headers: { 'Content-Type': 'application/json' } }),
  )
  vi.stubGlobal('fetch', ask)
  void followEvents(() => {})
  await vi.waitFor(() => expect(storage.get('user_token')).toBeFalsy())
  expect(ask).toHaveBeenCalledTimes(1)
})
