const states: Record<string, string> = { wait: '等待中', fail: '等待中', recing: '充值中', success: '成功' }

/** How far an order of phone credit has come. */
export const topUpState = ({ status, refund }: { status: string; refund: number }): string =>
  states[status] ?? (refund === 1 ? '失败-已退款' : '充值中')
