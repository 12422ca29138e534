import type { StoreCalls, StoreProfile } from '@velmora/contract/home/store'
import { eq } from 'drizzle-orm'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { text } from '../platform/input'
import { codePicture } from '../platform/qr'
import { store } from '../platform/schema'
import { need, noRight, refuse, type SignedIn } from '../platform/shop'
import { mailFailed } from './member-mail'
import { joinCode, storeInfo } from './store-info'

/** "HH:mm", or nothing while unset. */
const clock = z.preprocess(
  value => (value === 0 || value === '0' || value === null ? '' : value),
  z.string().regex(/^(([01]\d|2[0-3]):[0-5]\d)?$/, '请选择正确的时间'),
)

const fields = {
  nickname: text(50),
  avatar: text(500),
  contacts: text(50),
  contacts_mobile: text(20),
  address: text(200),
  navigation_address: text(200),
  work_start: clock,
  work_end: clock,
  email: text(100),
} satisfies Record<keyof StoreProfile, unknown>

const profile = z.object(fields).partial()

/** Saves the fields that came. Where the members' data are mailed is for the administrator to say. */
async function saveProfile(shop: SignedIn, changes: z.output<typeof profile>) {
  const { email, ...others } = changes
  if (Object.keys(others).length) need(shop, 'shopInfo')
  const [now] = await shop.tx.select({ email: store.email }).from(store).where(eq(store.id, shop.store))
  if (email !== undefined && email !== now!.email && shop.admin.is_admin !== 1) refuse(noRight)
  if (Object.keys(changes).length) await shop.tx.update(store).set(changes).where(eq(store.id, shop.store))
  return null
}

export default calls<StoreCalls>({
  '/store/info': { input: z.object({}), run: storeInfo },
  '/store/reward_count': { run: async shop => ({ reward_count: 0, export_task: (await mailFailed(shop)) ? 1 : 0 }) },
  '/store/qrcode': { run: ({ store }) => ({ url: codePicture(joinCode(store)) }) },
  '/edit/profile': { writes: true, anybody: 'what was sent says which right it takes', input: profile, run: saveProfile },
})
