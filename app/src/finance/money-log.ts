// What the rows of the online balance are called.
import type { MoneyLogRow, WaitingReturn } from '@velmora/contract/finance/online-balance'

type Row = Pick<MoneyLogRow, 'status' | 'type' | 'order'>

const states: Record<number, string> = { 1: '【已完成】', 2: '【已作废】', 3: '【非代收】' }
/** While it is open: what has not happened to the order, or to the booking. */
const orderStates: Record<number, string> = { 1: '【未发货】', 3: '【未核销】' }

export const stateOf = ({ status, type, order }: Row): string =>
  states[status] ?? (type === 1 ? '【未到店】' : (orderStates[order?.order_status ?? 0] ?? ''))

const goods: Record<number, string> = { 1: '普通商品', 2: '拼团商品', 3: '秒杀商品', 4: '砍价商品', 7: '自助办卡' }

export const kindOf = ({ type, order }: Row): string => (type === 1 ? '预约定金' : order ? (goods[order.type] ?? '积分商品') : '扫码收款')

/** What keeps money from its customer, and who can do something about it. */
export const waitingText = ({ own, reason }: WaitingReturn): string =>
  ({
    short: `${own ? '您的商户账户余额不足，请在微信支付或支付宝充值' : '平台商户账户余额不足，请联系客服充值'}，充值后自动退回`,
    abnormal: `顾客的账户无法收款，${own ? '请在微信支付商户平台处理' : '请联系客服处理'}`,
    refused: `支付平台拒绝退款，${own ? '请用其他方式退给顾客' : '请联系客服处理'}`,
  })[reason]
