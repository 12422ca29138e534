import { expect, test, vi } from 'vitest'
import { transact } from './database/database'
import { limit } from './http/limits'
import { inEveryStore, runJobs, type Job } from './schedule'
import type { Desk, Steps } from './shop'
import { testShop } from './testing'

const shop = await testShop()
const runAt = (time: string, job: Job, date = '2027-03-01') => {
  shop.setTime(`${date} ${time}`)
  return runJobs(shop.service, [job])
}

test('a daily job is done once, and by another service where the first one ended in the middle', async () => {
  const job = (run: Job['run']): Job => ({ name: 'daily', every: 'day', run })
  await new Promise<void>(
    begun =>
      void runAt(
        '00:10',
        job(() => new Promise(() => begun())),
      ),
  )
  const done = job(async () => {})
  expect(await runAt('00:20', done)).toEqual([])
  expect(await runAt('07:00', done)).toEqual(['daily'])
  expect(await runAt('23:00', done)).toEqual([])
})

test('where it failed in one store, the others are done, and all are looked at again within the hour', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const stranger = await shop.stranger()
  const served: number[] = []
  const job = inEveryStore('stores', async ({ store }) => {
    served.push(store)
    if (served.length === 1) throw new Error('the database has gone')
  })
  for (const time of ['00:10', '00:20', '01:10', '02:20']) await runAt(time, job)
  expect(served).toEqual([shop.store, stranger.store, shop.store, stranger.store])
  log.mockRestore()
})

test('a clock that was two years ahead for a moment holds up neither jobs nor people', async () => {
  const job: Job = { name: 'ahead', every: 'day', run: async () => {} }
  const { db, now } = shop.service
  const steps = { now, transact: run => transact(db, tx => run({ tx, now } as Desk)) } as Steps<Desk>
  const tryIt = () => limit(steps, 'tries', 1, 10)
  expect(await runAt('00:10', job, '2029-03-01')).toEqual(['ahead'])
  await tryIt()
  expect([await runAt('00:10', job), await runAt('00:20', job)]).toEqual([['ahead'], []])
  await tryIt()
  await expect(tryIt()).rejects.toThrow()
})
