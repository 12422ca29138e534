import type { HoldingCalls } from '@velmora/contract/members'
import { z } from 'zod'
import { calls } from '../platform/calls'
import { count, flag, id, money, moment, optionalId, page, units, text } from '../platform/input'
import { adjustBalance, adjustCardMoney, adjustCount, adjustDays, adjustGrade, adjustItem, adjustPoints, pause, removeItem } from './adjust'
import { cardInfo, cardsOf } from './cards'
import { couponsOf, writeOff } from './coupons'
import { balanceLog, pointsLog } from './logs'
import { voidCard } from './void'

const remark = text(2000).optional()
const change = { add: money.optional(), reduce: money.optional(), remark }
const onOff = z.coerce.number().pipe(z.union([z.literal(1), z.literal(2)]))
const one = z.object({ id })
const counted = z.object({ id, number: units, remark })
const days = z.coerce.number('请输入正确的数值').int('请输入正确的天数').min(-36_500).max(36_500)

export default calls<HoldingCalls>({
  '/users/card': { input: z.object({ ...page, users_id: id }), run: cardsOf },
  '/users/card/info': { input: one, run: cardInfo },
  '/users/adjust': {
    writes: true,
    done: '调整成功',
    input: z.object({ ...change, users_id: id, field: z.enum(['money', 'money_reward']), valid_date: moment.optional() }),
    run: adjustBalance,
  },
  '/users/adjustZkMoney': {
    writes: true,
    right: 'changeMoneyRemaining',
    done: '调整成功',
    input: z.object({ ...change, users_id: id, users_card_id: id }),
    run: adjustCardMoney,
  },
  '/users/product/adjust': { writes: true, right: 'changeMoneyRemaining', done: '调整成功', input: counted, run: adjustItem },
  '/users/product/del': { writes: true, input: one, run: removeItem },
  '/users/card/adjust/number': { writes: true, right: 'changeMoneyRemaining', done: '调整成功', input: counted, run: adjustCount },
  '/users/card/adjust/duration': { writes: true, done: '调整成功', input: z.object({ id, days, remark }), run: adjustDays },
  '/users/card/suspend': { writes: true, input: one, run: pause },
  '/users/card/adjust/level': {
    writes: true,
    right: 'changeMoneyRemaining',
    done: '调整成功',
    input: z.object({ id, level_id: optionalId.optional(), duration_type: onOff, days: days.min(0).optional() }),
    run: adjustGrade,
  },
  '/users/card/del': { writes: true, right: 'deleteCard', done: '删除成功', input: one, run: voidCard },
  '/users/integral/modify': {
    writes: true,
    right: 'changePoints',
    done: '调整成功',
    input: z.object({ user_id: id, add: count.optional(), reduce: count.optional(), remark }),
    run: adjustPoints,
  },
  '/users/integral/log': { input: z.object({ ...page, user_id: id }), run: pointsLog },
  '/users/log': { input: z.object({ ...page, users_id: id, field: z.enum(['money', 'money_reward']) }), run: balanceLog },
  '/users/coupon': { input: z.object({ ...page, users_id: id, status: flag.optional(), type: count.optional() }), run: couponsOf },
  '/users/coupon/used': { writes: true, input: one, run: writeOff },
})
