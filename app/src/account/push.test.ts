import type { PushMessage } from '@velmora/contract/account/push'
import type { ConsumptionRecordType } from '@velmora/contract/codes'
import { expect, test, vi } from 'vitest'
import { relaunch, topScreen } from '@/platform/stack'
import { openMessage, showMessage } from './push'

const order = (status: number, ziti: 0 | 1): PushMessage => ({ event: 'wechat_order', data: { id: 7, status, ziti } })
const paid = (type: 'card' | 'wechat', record_type?: ConsumptionRecordType): PushMessage => ({
  event: 'scanPay',
  data: { id: 7, record_type, type, amount: '1.00' },
})

test.each<[PushMessage, string, object]>([
  [{ event: 'subscribe', data: { id: 7 } }, 'BookingManagement/Appointmentdetails', { id: 7, addType: 1 }],
  [order(1, 0), 'MicroMall/orderDetails', { id: 7, index: 0, type: 0 }],
  [order(2, 1), 'MicroMall/orderDetails', { id: 7, index: 0, type: 222 }],
  [paid('card'), 'Chainmanagement/buckleCardRecord', { id: 7, index: 0, type: 1 }],
  [paid('wechat'), 'Chainmanagement/buckleCardRecord', { id: 7, index: 0, type: 3 }],
  [paid('wechat', 1), 'Chainmanagement/recordDetails', { id: 7, index: 0, type: 0 }],
  [paid('wechat', 7), 'index', {}],
])('a tap on %o opens %s', (message, path, query) => {
  relaunch('/pages/tabbar/home/index')
  openMessage(message)
  expect(topScreen()).toMatchObject({ path: `/pages/tabbar/home/${path}`, query })
})

test.each<PushMessage>([paid('wechat'), { event: 'subscribe', data: { id: 7 } }])(
  'the notice of $event does not lie over the next screen',
  async message => {
    const covers = () => [...document.querySelectorAll<HTMLElement>('.van-notify')].some(({ style }) => style.display !== 'none')
    showMessage({ ...message, text: '收款到账 1.00 元' })
    await vi.waitFor(() => expect(covers()).toBe(true))
    relaunch('/pages/tabbar/home/index')
    await vi.waitFor(() => expect(covers()).toBe(false), 1000)
  },
)
