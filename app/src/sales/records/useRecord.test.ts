import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h, type Component } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { screens } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import OlderRecord from './OlderRecord.vue'
import RecordPage from './RecordPage.vue'
import { useRecord } from './useRecord'

const confirmed = vi.spyOn(dialogs, 'confirmed').mockResolvedValue(true)

const refused = vi.fn()
const Page = defineComponent({
  setup() {
    const page = useRecord({ print: () => {}, refused })
    return () => h(RecordPage, { title: '扣卡结账', page }, () => '')
  },
})

let close = () => {}
afterEach(() => {
  close()
  vi.useRealTimers()
})

/** Opens a record; `replies` are the codes with which the service answers in turn. */
async function open({ screen = Page, ...record }: { screen?: Component; [field: string]: unknown }, query: object, ...replies: number[]) {
  vi.useFakeTimers()
  const posts: string[] = []
  vi.stubGlobal('fetch', async (url: string) => {
    posts.push(new URL(url, 'http://x').pathname.slice(4))
    const data = { refund: 0, type: 2, user: { id: 0 }, admin: {}, commission: [], ...record }
    return new Response(JSON.stringify({ code: replies.shift() ?? 0, msg: '请先退扣卡单', data }))
  })
  const page = show(screen, {}, {}, { id: 7, ...query })
  close = page.close
  await vi.advanceTimersByTimeAsync(0)
  const tap = async (text: string) => (page.tap(text), vi.advanceTimersByTimeAsync(0))
  return { page, posts, tap }
}

test('a record that does not come says why, and comes when it is asked for again, unless it was refused', async () => {
  const { page, tap } = await open({}, {}, -2)
  expect(page.text()).toContain('请先退扣卡单')
  await tap('重新加载')
  expect(page.text()).toContain('扣卡结账')
  close()
  const refused = (await open({}, {}, -1)).page.text()
  expect([refused.includes('请先退扣卡单'), refused.includes('重新加载')]).toEqual([true, false])
})

test.each([
  [{}, { index: 0 }, '退单'],
  [{}, {}, ''],
  [{ type: 9 }, { index: 1 }, ''],
  [{ refund: 1 }, {}, '删除'],
])('record %o opened with %o offers "%s"', async (record, query, offered) => {
  const { page } = await open(record, query)
  expect(page.element.querySelector('.foot')?.textContent ?? '').toBe(offered)
})

test('it is taken back once, and the screen goes; a refusal shows it as it is now, and so does whoever comes back', async () => {
  const { posts, tap } = await open({}, { index: 0 }, 0, -1, 0)
  await tap('退单')
  expect(refused).toHaveBeenCalledWith('请先退扣卡单', expect.anything())
  for (const shown of screens.at(-1)!.onShow) shown()
  await vi.advanceTimersByTimeAsync(0)
  await tap('退单')
  await tap('退单')
  expect(posts).toEqual(['/log/infoPc', '/log/refund', '/log/infoPc', '/log/infoPc', '/log/refund'])
  expect(screens).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(1000)
  expect(screens).toHaveLength(1)
})

const older = { screen: OlderRecord, uproduct: [], pay_method: [], coupon_gift_list: [], coupon_bargain_list: [] }

test.each([{}, older])('who has to be given cash, and what not, is said until it has been read (%#)', async fields => {
  const { page, tap } = await open({ ...fields, cash_back: '900.00', to_balance: '60.00', off_till: '950.00', is_expire: 1 }, { index: 0 })
  expect(page.text()).toContain('线上付款￥900.00请改退现金')
  await tap('退单')
  await vi.advanceTimersByTimeAsync(5000)
  const told = document.querySelector('.van-dialog')?.textContent
  expect(told).toContain('线上付款￥900.00请改退现金')
  expect(told).toContain('已还的欠款￥60.00已退至余额')
  expect(told).toContain('今天对账时，现金请减去￥950.00')
  expect(told).toContain('会员卡已过期')
  expect(screens).toHaveLength(2)
})

test.each([{}, older])('what has been spent of the reward that it gave is told before it is taken back (%#)', async fields => {
  const { tap } = await open({ ...fields, lost_reward: '13.50', lost_points: 390 }, { index: 0 })
  await tap('退单')
  const told = '送出的奖励金已用掉￥13.50，无法收回\n送出的积分已用掉390，无法收回\n'
  expect(confirmed).toHaveBeenLastCalledWith(expect.stringContaining(told))
})

test('orders of the online mall are not taken back here, and only the administrator deletes', async () => {
  const mall = await open({ is_wx_order: 1 }, { index: 0 })
  confirmed.mockClear()
  await mall.tap('退单')
  expect(confirmed).not.toHaveBeenCalled()
  close()
  const refunded = await open({ refund: 1 }, {})
  storage.set('admin', 0)
  await refunded.tap('删除')
  storage.set('admin', 1)
  await refunded.tap('删除')
  expect(refunded.posts).toEqual(['/log/infoPc', '/log/delete'])
})
