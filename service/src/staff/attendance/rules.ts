// When a store's employees work, how they clock in, and what it costs them when they do not.
import { noClockInRules, shiftFault, type AttendanceSetting } from '@velmora/contract/staff/attendance'
import { z } from 'zod'
import { dateText } from '../../platform/dates'
import { days, figureText, flag, money, text } from '../../platform/input'
import { readSetting, saveSetting } from '../../platform/settings'
import { noRight, refuse, type Shop } from '../../platform/shop'

/** From this day on the rules hold. */
interface Since {
  since: string
}

export const noRules: AttendanceSetting & Since = {
  ...noClockInRules,
  late_penalty: '',
  leave_penalty: '',
  neglect_penalty: '',
  late_time: '',
  leave_time: '',
  since: '',
}

export const attendanceRules = (shop: Pick<Shop, 'tx' | 'store'>) => readSetting(shop, 'attendance', noRules)

/** Nothing while it has never been saved. */
export async function savedRules(shop: Shop): Promise<AttendanceSetting | []> {
  const { since: _, ...rules } = await readSetting<Partial<AttendanceSetting & Since>>(shop, 'attendance', {})
  return Object.keys(rules).length ? { ...noRules, ...rules } : []
}

const time = text(5).pipe(z.string().regex(/^(([01]\d|2[0-3]):[0-5]\d)?$/, '时间有误'))
const degrees = (most: number) => text(30).refine(value => Math.abs(Number(value)) <= most, '打卡位置有误')
const yuan = money.transform(figureText)
const minutes = days.transform(figureText)

const fines = { late_penalty: yuan, leave_penalty: yuan, neglect_penalty: yuan }
const clocking = {
  shift: z.preprocess(value => Number(value), z.literal([0, 1, 2])),
  morning_start: time,
  morning_end: time,
  morning_over_day: flag,
  middle_start: time,
  middle_end: time,
  middle_over_day: flag,
  evening_start: time,
  evening_end: time,
  evening_over_day: flag,
  clock_in: flag,
  enable: z.preprocess(value => Number(value) || 2, z.literal([1, 2])),
  sign_address: text(200),
  sign_longitude: degrees(180),
  sign_latitude: degrees(90),
  late_time: minutes,
  leave_time: minutes,
}
export const attendanceInput = z.object({ ...fines, ...clocking }).partial()

/** Two screens save all of it, each with a right of its own: what the other one keeps stays. */
export async function saveRules(shop: Shop, sent: z.infer<typeof attendanceInput>) {
  if (!shop.can('prizeSetting') && !shop.can('clockSetting')) refuse(noRight)
  const before = await attendanceRules(shop)
  const allowed: Partial<typeof before> = Object.fromEntries(
    Object.entries(sent).filter(([field]) => shop.can(field in fines ? 'prizeSetting' : 'clockSetting')),
  )
  const rules = { ...before, ...allowed }
  const changed = Object.keys(clocking).some(field => rules[field as keyof typeof clocking] !== before[field as keyof typeof clocking])
  if (changed) {
    const fault = shiftFault(rules)
    if (fault) refuse(fault)
    if (!rules.sign_address || !rules.sign_longitude || !rules.sign_latitude) refuse('请选择打卡位置')
    allowed.since = dateText(before.morning_start ? tomorrow(shop.now()) : shop.now())
  }
  await saveSetting(shop, 'attendance', allowed)
}

const tomorrow = (now: Date) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1)
