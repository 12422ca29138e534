// What the rows of the online balance are called.
import type { MoneyLogRow } from '@velmora/contract/finance/online-balance'

type Row = Pick<MoneyLogRow, 'status' | 'type' | 'order'>

const states: Record<number, string> = { 1: '【已完成】', 2: '【已作废】', 3: '【非代收】' }
/** While it is open: what has not happened to the order, or to the booking. */
const orderStates: Record<number, string> = { 1: '【未发货】', 3: '【未核销】' }

export const stateOf = ({ status, type, order }: Row): string =>
  states[status] ?? (type === 1 ? '【未到店】' : (orderStates[order?.order_status ?? 0] ?? ''))

const goods: Record<number, string> = { 1: '普通商品', 2: '拼团商品', 3: '秒杀商品', 4: '砍价商品', 7: '自助办卡' }

export const kindOf = ({ type, order }: Row): string => (type === 1 ? '预约定金' : order ? (goods[order.type] ?? '积分商品') : '扫码收款')
