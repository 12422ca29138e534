import type { StoreCalls, StoreProfile } from '@velmora/contract/home/store'
import type { Right } from '@velmora/contract/rights'
import { eq } from 'drizzle-orm'
import { z } from 'zod'
import { openWithdrawals } from '../marketing/referral/withdrawals'
import { birthdayCareOn, switchBirthdayCare } from '../messaging/care'
import { calls } from '../platform/http/calls'
import { flag, onOff, text } from '../platform/input'
import { codePicture } from '../platform/qr'
import { store } from '../platform/schema'
import { noRight, refuse, type SignedIn } from '../platform/shop'
import { mailFailed } from './member-mail'
import { joinPage, storeInfo } from './store-info'

/** "HH:mm", or nothing while unset. */
const clock = z.preprocess(
  value => (value === 0 || value === '0' || value === null ? '' : value),
  z.string().regex(/^(([01]\d|2[0-3]):[0-5]\d)?$/, '请选择正确的时间'),
)

/** By the right that changes them. Where the members' data are mailed is for the administrator to say. */
const fields = {
  shopInfo: {
    nickname: text(50),
    avatar: text(500),
    contacts: text(50),
    contacts_mobile: text(20),
    address: text(200),
    navigation_address: text(200),
    work_start: clock,
    work_end: clock,
  },
  roomConsume: { qrcode_order_pay: flag },
  messageSetting: { sms_send1: onOff, sms_send2: onOff, consume_sms_notify: onOff },
  recommendReturn: { share_image: text(500) },
  admin: { email: text(100) },
} satisfies { [right in Right | 'admin']?: { [field in keyof StoreProfile]?: unknown } }

const profile = z
  .object({
    ...fields.shopInfo,
    ...fields.roomConsume,
    ...fields.messageSetting,
    ...fields.recommendReturn,
    ...fields.admin,
  } satisfies Record<keyof StoreProfile, unknown>)
  .partial()

/** Saves the fields that came. Some screens send the whole record, so only what differs needs its right. */
async function saveProfile(shop: SignedIn, changes: z.output<typeof profile>) {
  const sent = Object.keys(changes) as (keyof StoreProfile)[]
  if (!sent.length) refuse('没有可保存的内容')
  const [row] = await shop.tx.select().from(store).where(eq(store.id, shop.store)).for('no key update')
  const now = { ...row!, sms_send1: await birthdayCareOn(shop) }
  const changed = sent.filter(field => changes[field] !== now[field])
  for (const [right, rightFields] of Object.entries(fields)) {
    const allowed = right === 'admin' ? shop.admin.is_admin === 1 : shop.can(right as Right)
    if (!allowed && changed.some(field => field in rightFields)) refuse(noRight)
  }
  // The greetings have settings of their own.
  const { sms_send1, ...storeColumns } = changes
  if (sms_send1 && changed.includes('sms_send1')) await switchBirthdayCare(shop, sms_send1)
  await shop.tx
    .update(store)
    .set({ id: shop.store, ...storeColumns })
    .where(eq(store.id, shop.store))
  return null
}

export default calls<StoreCalls>({
  '/store/info': { input: z.object({}), run: storeInfo },
  '/store/reward_count': {
    run: async shop => ({ reward_count: await openWithdrawals(shop), export_task: (await mailFailed(shop)) ? 1 : 0 }),
  },
  '/store/qrcode': { run: ({ store }) => ({ url: codePicture(joinPage(store)) }) },
  '/edit/profile': { writes: true, anybody: 'what was sent says which right it takes', input: profile, run: saveProfile },
})
