import type { Right } from '@velmora/contract/rights'
import type { SettingGroupCalls, SettingGroups } from '@velmora/contract/settings/groups'
import { z, type ZodType } from 'zod'
import { bookingInput, saveBookingSettings, savedBookingSettings } from '../bookings/settings'
import { pointRules, pointsInput } from '../members/points'
import { sleepRule } from '../members/profile/list'
import { calls } from '../platform/http/calls'
import { days, filled, flag } from '../platform/input'
import { readSetting, saveSetting } from '../platform/settings'
import { needRight, type Shop } from '../platform/shop'
import { attendanceInput, saveRules, savedRules } from '../staff/attendance/rules'
import { commissionSettings } from '../staff/settings'

const lossDays = filled(days.pipe(z.number().min(1, '请输入大于0的整数天数')), '请输入天数')

interface Group<Value> {
  read(shop: Shop): Promise<Value>
  /** The fields that are saved here. */
  input: ZodType<Record<string, unknown>>
  /** What saving needs. */
  right?: Right
  /** Saves them by rules of its own. */
  save?(shop: Shop, fields: Record<string, unknown>): Promise<unknown>
}

const groups: { [Key in keyof SettingGroups]: Group<SettingGroups[Key]> } = {
  payment_commission: {
    read: checkoutSettings,
    input: z.object({ payment_method_open: flag.optional() }),
  },
  integral: { read: pointRules, input: pointsInput, right: 'pointSetting' },
  attendance: { read: savedRules, input: attendanceInput, save: saveRules },
  subscribe: { read: savedBookingSettings, input: bookingInput, right: 'reservationSetting', save: saveBookingSettings },
  losswarning: { read: sleepRule, input: z.object({ days: lossDays }), right: 'wakeupSleeping' },
  guide: { read: shop => readSetting(shop, 'guide', { seen: 0 }), input: z.object({ seen: flag }) },
}

/** Part of it is saved with the print settings and with the commission settings. */
async function checkoutSettings(shop: Shop): Promise<SettingGroups['payment_commission']> {
  const { print_switch } = await readSetting(shop, 'print', { print_switch: 0 as const })
  const { self_add_commission: self, ...commission_set } = await commissionSettings(shop)
  return {
    ...(await readSetting(shop, 'payment_commission', { payment_method_open: 0, product_commission_open: 0 })),
    print_switch,
    self,
    commission_set,
  }
}

const groupNames = Object.keys(groups) as (keyof SettingGroups)[]

const readGroup = async (shop: Shop, { key }: { key: keyof SettingGroups }) => ({ setting: await groups[key].read(shop) })

async function saveGroup(shop: Shop, { key, ...fields }: { key: keyof SettingGroups }) {
  const { input, right, save = (shop, fields) => saveSetting(shop, key, fields) } = groups[key]
  if (right) needRight(shop, right)
  await save(shop, input.parse(fields))
  return null
}

const key = z.enum(groupNames)

export default calls<SettingGroupCalls>({
  '/setting': { input: z.object({ key }), run: readGroup },
  '/setting/post': { writes: true, anybody: 'what was sent says which right it takes', input: z.looseObject({ key }), run: saveGroup },
})
