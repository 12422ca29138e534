import { afterEach, expect, test, vi } from 'vitest'
import TotalconsumptionOld from '@/pages/tabbar/home/Chainmanagement/TotalconsumptionOld.vue'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'

afterEach(() => vi.useRealTimers())

const here = { id: 1, nickname: '总店' }
const branch = { id: 2, nickname: '滨江店' }

test.each([
  ['a store without others asks for no records', [here], []],
  ['the records of the first other store come first, after a failure too', [here, branch, { id: 3, nickname: '城西店' }], [2]],
])('%s', async (_, store, asked) => {
  vi.useFakeTimers()
  storage.set('id', here.id)
  const records: unknown[] = []
  let failures = 1
  vi.stubGlobal('fetch', async (url: string, { body }: { body: string }) => {
    const lists = url.endsWith('/store/lists')
    if (!lists) records.push(JSON.parse(body).third_store_id)
    const data = lists ? { store } : { list: [], total: 0, current_page: 1 }
    return new Response(JSON.stringify({ code: lists && failures-- > 0 ? -1 : 0, msg: '', data }))
  })
  const page = show(TotalconsumptionOld, {}, {}, { id: 7 })
  await vi.advanceTimersByTimeAsync(3000)
  expect(records).toEqual(asked)
  expect(page.text()).toContain('暂无记录')
  expect(page.text()).not.toContain('总店')
  page.close()
})
