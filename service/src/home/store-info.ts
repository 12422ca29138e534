import { edition } from '@velmora/contract/edition'
import type { StoreInfo, StoreInfoReply } from '@velmora/contract/home/store'
import { menuTree } from '@velmora/contract/rights'
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { and, eq, getTableColumns, isNull } from 'drizzle-orm'
import { tradeName } from '../account/trades'
import { countAwaited } from '../bookings/lists'
import { knownPayoutAccount } from '../finance/payout-account'
import { supplyMallOpen } from '../mall/supply'
import { courierCollects } from '../mall/supply-price'
import { openFeedback } from '../members/care/feedback'
import { countWarnings } from '../members/care/reminders'
import { fieldsOf, openRows } from '../members/profile/fields'
import { birthdayCareOn } from '../messaging/care'
import { sellsSms, smsCredit } from '../messaging/credit'
import { shares } from '../platform/database/visible'
import { codePicture, customersPage } from '../platform/qr'
import { admin, store } from '../platform/schema'
import { readSetting } from '../platform/settings'
import type { SignedIn } from '../platform/shop'
import { records } from '../sales/schema'
import { couponScope } from '../sales/settings'
import { staff } from '../staff/schema'
import { awaitedTransfers } from '../stock/transfers'
import { lowStock } from '../stock/warnings'
import { inviteReward } from './invites'
import { unreadNotices } from './notices'

/** The page on which customers join the store. */
export const joinPage = (store: Id) => `store/${store}`

/** The current store, who is signed in, and what waits for somebody. */
export async function storeInfo(shop: SignedIn): Promise<StoreInfoReply> {
  return {
    info: await currentStore(shop),
    tokenInfo: await signedIn(shop),
    column_sort: await openRows(shop),
    users_field: await fieldsOf(shop),
    edition,
    // Phones show 99 at most.
    warning_count: (await countWarnings(shop, 100)).count,
    subscribe: await countAwaited(shop),
    users_suggest: await openFeedback(shop),
    system_notice: await unreadNotices(shop),
    allocation: await awaitedTransfers(shop),
    stock_warn_count: await lowStock(shop),
  }
}

async function currentStore(shop: SignedIn): Promise<StoreInfo> {
  const { region, users_switch, product_switch, card_switch, commission_switch, deleted_at, ...columns } = getTableColumns(store)
  const [row] = await shop.tx.select(columns).from(store).where(eq(store.id, shop.store))
  const { created_at: opened, ...info } = row!
  const now = shop.now()
  return {
    ...info,
    qr_decode: customersPage(joinPage(info.id)),
    qrcode: codePicture(joinPage(info.id)),
    work_start: clockSeconds(info.work_start, now),
    work_end: clockSeconds(info.work_end, now),
    industry_name: tradeName(info.industry_id),
    coupon_scope: (await couponScope(shop)) ? 1 : 0,
    sms_number: await smsCredit(shop),
    sms_send1: await birthdayCareOn(shop),
    buy_sms: await sellsSms(shop),
    show_shop: (await supplyMallOpen(shop)) ? 1 : 0,
    selling_switch: await courierCollects(shop),
    shares: await shares(shop),
    first: now.getTime() - opened.getTime() < day && (await needsGuide(shop)) ? 1 : 0,
    ...(await inviteReward(shop)),
    ...(await knownPayoutAccount(shop)),
  }
}

/** Whoever works there, not the owner who looks in on a new branch, until somebody has seen it or sold something. */
async function needsGuide(shop: SignedIn): Promise<boolean> {
  if (shop.admin.store_id !== shop.store || (await readSetting(shop, 'guide', { seen: 0 })).seen) return false
  return !(await shop.tx.select({ id: records.id }).from(records).where(eq(records.store_id, shop.store)).limit(1)).length
}

/** Whose account it is counts in his own store only: others do not know him. */
async function signedIn({ tx, admin: who, store: storeId }: SignedIn): Promise<StoreInfoReply['tokenInfo']> {
  const [row] = await tx
    .select({ menus: admin.menus, id: staff.id, name: staff.name, job_id: staff.job_id })
    .from(admin)
    .leftJoin(staff, and(eq(staff.id, admin.staff_id), eq(staff.store_id, storeId), isNull(staff.deleted_at)))
    .where(eq(admin.id, who.id))
  const { menus, id, name, job_id } = row!
  return { is_admin: who.is_admin === 1 ? 1 : 0, allMenus: menuTree, menus, staff: id && name ? { id, name, job_id } : '' }
}

/** A time of today in Unix seconds, 0 while unset. */
function clockSeconds(clock: string, now: Date): number {
  const [hours, minutes] = clock.split(':').map(Number)
  return clock ? new Date(now).setHours(hours!, minutes, 0, 0) / 1000 : 0
}
