import { PaymentMethodId } from '@velmora/contract/codes'
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h, type Component } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { screens } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import { now, timestampToTime } from '@/platform/time'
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
    const written = { store_id: storage.get('id'), created_at: timestampToTime(now(), 'str'), pay_method: [], product: [], commission: [] }
    const data = { refund: 0, type: 2, user: { id: 0 }, admin: {}, ...written, ...record }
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

test('it is taken back once, and the screen goes; a refusal shows it as it is now', async () => {
  const { posts, tap } = await open({}, { index: 0 }, 0, -1, 0)
  await tap('退单')
  expect(refused).toHaveBeenCalledWith('请先退扣卡单', expect.anything())
  await tap('退单')
  await tap('退单')
  expect(posts).toEqual(['/log/infoPc', '/log/refund', '/log/infoPc', '/log/refund'])
  expect(screens).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(1000)
  expect(screens).toHaveLength(1)
})

const cash = [{ payment_id: PaymentMethodId.cash, money: '350.00' }]

test.each([
  [{ extra: '汤房-松', admin: { name: '何琴' } }, '汤房-松空闲时将重新开台'],
  // Guests have ordered that themselves.
  [{ extra: '汤房-松' }, ''],
  [{ created_at: '2027-01-08 19:50:16', pay_method: cash }, '现金￥350.00从2027-01-08的收入中扣除'],
  [{ pay_method: cash }, ''],
])('before a refund of %o one reads "%s"', async (record, note) => {
  const { tap } = await open(record, { index: 0 })
  await tap('退单')
  expect(confirmed.mock.lastCall?.[0]).toMatch(note ? new RegExp(`^.*${note}.*\n是否确认退单$`) : /^是否确认退单$/)
})

const older = { screen: OlderRecord, uproduct: [], pay_method: [], coupon_gift_list: [], coupon_bargain_list: [] }

test.each([{}, older])('who has to be given cash, and what not, is said until it has been read (%#)', async fields => {
  const { page, tap } = await open({ ...fields, cash_back: '900.00', to_balance: '60.00' }, { index: 0 })
  expect(page.text()).toContain('线上支付的￥900.00不能原路退回，请改退现金')
  await tap('退单')
  await vi.advanceTimersByTimeAsync(5000)
  const told = document.querySelector('.van-dialog')?.textContent
  expect(told).toContain('线上支付的￥900.00不能原路退回，请改退现金')
  expect(told).toContain('已还的欠款￥60.00已退至会员余额')
  expect(screens).toHaveLength(2)
})

test.each([{}, older])('what has been spent of the reward that it gave is told before it is taken back (%#)', async fields => {
  const { tap } = await open({ ...fields, lost_reward: '13.50' }, { index: 0 })
  await tap('退单')
  expect(confirmed).toHaveBeenLastCalledWith(expect.stringContaining('该单送出的奖励金已用掉￥13.50，退款后无法收回'))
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
