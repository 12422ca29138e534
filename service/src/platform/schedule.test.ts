import { expect, test, vi } from 'vitest'
import { inEveryStore, runJobs, type Job } from './schedule'
import { testShop } from './testing'

const shop = await testShop()
const runAt = (time: string, job: Job) => {
  shop.setTime(`2027-03-01 ${time}`)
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
