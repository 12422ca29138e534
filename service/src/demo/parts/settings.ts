// How the demo shop runs.
import { randomUUID } from 'node:crypto'
import { menuTree } from '@velmora/contract/rights'
import type { DemoCall } from '../calls'

export async function fillSettings(call: DemoCall) {
  await call('/setting/post', { key: 'integral', card_money: 100, use_card_money: 20, sell_money: 10, exchange_min: 200, expire_days: 730 })
  await call('/setting/post', { key: 'payment_commission', payment_method_open: 1 })
  await call('/print/save', { qrcode_switch: 1, endnote: '谢谢惠顾，欢迎再次光临' })

  // The branch has a manager; she signs in once she has been given a password.
  const { store } = await call('/store/lists')
  const branch = store.find(row => row.parent_id)!
  const menus = menuTree.flatMap(({ children }) => children!.map(({ id }) => id)).join()
  await call('/store/admin/post', { name: '周敏', password: randomUUID().slice(0, 30), status: 1, store_id: branch.id, menus })
}
