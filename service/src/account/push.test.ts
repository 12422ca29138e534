import type { PushMessage } from '@velmora/contract/account/push'
import { asc, eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { handlers } from '../areas'
import { openHttp } from '../platform/http/http'
import { sandbox_message } from '../platform/outside/schema'
import { testShop } from '../platform/testing'
import { push } from './push'

const shop = await testShop()
const paid: PushMessage = { event: 'scanPay', data: { id: 7, type: 'wechat', amount: '12.50' } }
const pay = () => shop.inside(at => push(at, paid, '微信收款12.50元'))

const received = () =>
  shop.service.db
    .select({ to: sandbox_message.to, extras: sandbox_message.extras })
    .from(sandbox_message)
    .where(eq(sandbox_message.kind, 'push'))
    .orderBy(asc(sandbox_message.to))

test('a message reaches the phones that are used for the store, each once', async () => {
  const [cashier, manager, branch] = [await shop.operator(), await shop.operator(), await shop.branch()]
  await cashier.call('/setJPushId', { jpush_id: 'old id' })
  await cashier.call('/setJPushId', { jpush_id: 'till' })
  await manager.call('/setJPushId', { jpush_id: 'office' })
  await branch.call('/setJPushId', { jpush_id: 'branch' })
  await pay()
  await expect.poll(received).toEqual([
    { to: 'office', extras: paid },
    { to: 'till', extras: paid },
  ])

  // The office phone is taken to the branch, the cashier signs out, and the manager gets a new phone.
  await branch.call('/setJPushId', { jpush_id: 'office' })
  await cashier.call('/login/out')
  await manager.call('/setJPushId', { jpush_id: 'new' })
  await pay()
  await expect.poll(received).toEqual(['new', 'office', 'till'].map(to => ({ to, extras: paid })))
})

test('two sign-ins may register one phone at the same moment, and one sign-in twice', async () => {
  const people = await Promise.all(Array.from({ length: 6 }, () => shop.operator()))
  const posts = people.flatMap(person => ['shared', `of ${person.id}`].map(jpush_id => person.reply('/setJPushId', { jpush_id })))
  expect((await Promise.all(posts)).map(({ code }) => code)).toEqual(posts.map(() => 0))
})

test('browsers hear of it too, whichever service they are connected to, and only of their own store', async () => {
  const other = openHttp(shop.service, handlers)
  const address = await other.listen({ port: 0 })
  const listen = async (store: number, token = shop.token) =>
    fetch(`${address}/api/events`, { headers: { ApiToken: token, StoreId: String(store) } })
  const here = (await listen(shop.store)).body!.pipeThrough(new TextDecoderStream()).getReader()
  const there = (await listen((await shop.branch()).store)).body!.pipeThrough(new TextDecoderStream()).getReader()
  expect([(await here.read()).value, (await there.read()).value]).toEqual([':\n\n', ':\n\n'])

  await pay()
  expect((await here.read()).value).toBe(`data: ${JSON.stringify({ ...paid, text: '微信收款12.50元' })}\n\n`)
  const nothing = there.read()
  expect(await (await listen(shop.store, 'nobody')).json()).toMatchObject({ code: -999 })

  await Promise.all([
    other.close(),
    here.read().catch(() => {}),
    nothing.then(
      ({ value }) => expect(value).toBeUndefined(),
      () => {},
    ),
  ])
})
