// The branches of a chain. What each shares with the others decides what they see of each other.
import { CarOrderStatus } from '@velmora/contract/cars/orders'
import type { BranchCalls, BranchForm, BranchInfo } from '@velmora/contract/settings/branches'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, isNotNull, isNull, ne } from 'drizzle-orm'
import { z } from 'zod'
import { openStore } from '../account/accounts'
import { needConfirmed, storeRows } from '../account/sign-in'
import { awaited } from '../bookings/deposits'
import { car_order } from '../cars/schema'
import { checkPaidOut } from '../finance/balances'
import { holdBills } from '../home/clear'
import { clothes_garment } from '../laundry/schema'
import { owedOrders } from '../mall/refunds'
import { supply_order } from '../mall/schema'
import { undelivered } from '../mall/supply-orders'
import { openWithdrawals } from '../marketing/referral/withdrawals'
import { recountMembers } from '../members/profile/list'
import { ownersIn } from '../members/standing'
import { handOnCredit } from '../messaging/credit'
import { headStore, inChain } from '../platform/chain'
import { calls } from '../platform/http/calls'
import { endSessions } from '../platform/http/session'
import { flag, id, maybe, text } from '../platform/input'
import { admin, store } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { room_order } from '../rooms/schema'
import { records } from '../sales/schema'
import { awaitedTransfers } from '../stock/transfers'
import { accountInput, addOperator, changeOperator, rightsInput, savedText, tickedMenus } from './operators'

const { nickname, number, contacts, contacts_mobile, avatar, region, address } = store
const { users_switch, product_switch, card_switch, commission_switch } = store
const texts = { id: store.id, nickname, number, contacts, contacts_mobile, avatar, region, address }
const switches = { users_switch, product_switch, card_switch, commission_switch }

const branch = (shop: Shop, id: Id) => and(eq(store.id, id), isNotNull(store.parent_id), isNull(store.deleted_at), inChain(shop))

/** Who was made with the branch, or whoever has been there longest. */
async function firstOperator({ tx }: Shop, store_id: Id) {
  const [first] = await tx
    .select()
    .from(admin)
    .where(and(eq(admin.store_id, store_id), isNull(admin.deleted_at)))
    .orderBy(admin.created_at, admin.id)
    .limit(1)
  return first
}

async function branchInfo(shop: Shop, sent: { id: Id }): Promise<BranchInfo> {
  const [info] = await shop.tx
    .select({ ...texts, ...switches })
    .from(store)
    .where(branch(shop, sent.id))
  const first = info && (await firstOperator(shop, info.id))
  if (!first) return { info: (info ?? refuse(notFound)) as BranchInfo['info'], default_admin: null }
  const { id, username, name, status } = first
  const menus = first.menus.map(Number)
  return {
    info: info as BranchInfo['info'],
    default_admin: { id, username, name, status: status === 1 ? 1 : 2, menus, allMenus: tickedMenus(menus) },
  }
}

async function saveBranch(
  shop: Shop,
  { id, admin_id, username: proposed, password, name, status, jurisdictionList, ...fields }: BranchForm,
) {
  // The stores beside it may see other members now.
  recountMembers(shop)
  if (!id) {
    const { id: parent_id, industry_id } = await headStore(shop)
    const opened = await openStore(shop.tx, { ...branchInput.parse(fields), parent_id, industry_id, created_at: shop.now() })
    if (!name) refuse('请输入姓名')
    const operator = { name, password, status: status ?? 1, store_id: opened.id, menus: jurisdictionList ?? refuse('请选择权限') }
    const username = await addOperator(shop, operator)
    return username === proposed ? {} : { username }
  }
  const saved = await shop.tx
    .update(store)
    .set({ id, ...fields })
    .where(branch(shop, id))
    .returning({ id: store.id })
  if (!saved.length) refuse(notFound)
  if (admin_id) {
    const first = await firstOperator(shop, id)
    if (first?.id !== admin_id) refuse('该店铺的首个操作员已变更，请重新打开')
    return changeOperator(shop, admin_id, { password, status, name: name || first.name, menus: jurisdictionList })
  }
  return {}
}

/** Those that are open; where a member's history is asked for, also the closed ones in which he was. */
async function listStores(shop: Shop, { users_id }: { users_id?: Id } = {}) {
  const visited = users_id && shop.tx.select({ id: records.store_id }).from(records).where(eq(records.users_id, users_id))
  return { store: await storeRows(shop.tx, inChain(shop), visited ? inArray(store.id, visited) : undefined) }
}

/** What customers still expect of a store, whoever has their money, and what it expects: once it is closed nobody could find that any more. */
async function expected(shop: Shop): Promise<[string, number][]> {
  const { tx, store } = shop
  const unpaid = and(eq(car_order.store_id, store), ne(car_order.status, CarOrderStatus.done), isNull(car_order.deleted_at))
  return [
    ['个预约未到店', await awaited(shop)],
    ['个商城订单未完成', await owedOrders(shop)],
    ['个房台未结账', await tx.$count(room_order, and(eq(room_order.store_id, store), isNull(room_order.ended_at)))],
    ['个车辆订单未完成', await tx.$count(car_order, unpaid)],
    ['件衣物未取', await tx.$count(clothes_garment, and(eq(clothes_garment.store_id, store), eq(clothes_garment.status, 0)))],
    ['笔奖励金提现未处理', await openWithdrawals(shop)],
    ['张调拨单未收货', await awaitedTransfers(shop)],
    ['个进货订单未收货', await tx.$count(supply_order, and(eq(supply_order.store_id, store), undelivered.where))],
  ]
}

/** All that belongs to it stays; nobody can work in it any more. */
async function deleteBranch(shop: Shop, sent: { id: Id }): Promise<null> {
  if (sent.id === shop.store) refuse('不能删除当前店铺，请先切换到其他店铺')
  await needConfirmed(shop)
  const [gone] = await shop.tx
    .update(store)
    .set({ deleted_at: shop.now() })
    .where(branch(shop, sent.id))
    .returning({ nickname, users_switch })
  if (!gone) refuse(notFound)
  await holdBills(shop, [sent.id])
  const there = { ...shop, store: sent.id }
  // The other stores serve them on only while it shares them.
  const owners = gone.users_switch ? 0 : await ownersIn(there)
  if (owners) refuse(`${gone.nickname}还有${owners}位会员的余额、会员卡或存放的商品，请先开启“跨店扣卡”，由其他店铺继续服务`)
  const [what, left] = (await expected(there)).find(([, count]) => count) ?? []
  if (what) refuse(`${gone.nickname}还有${left}${what}，请先处理`)
  await checkPaidOut(there, gone.nickname)
  await handOnCredit(there, (await headStore(shop)).id)
  const people = await shop.tx.select({ id: admin.id }).from(admin).where(eq(admin.store_id, sent.id))
  for (const { id } of people) await endSessions(shop.tx, id)
  recountMembers(shop)
  return null
}

const branchInput = z.object({
  nickname: text(50, 1, '请输入店铺名称'),
  number: text(4).pipe(z.string().length(4, '请设置一个四位数的店铺编号')),
  contacts: text(50, 1, '请输入联系人'),
  contacts_mobile: text(20),
  avatar: text(500),
  region: text(100),
  address: text(200),
  users_switch: flag,
  product_switch: flag,
  card_switch: flag,
  commission_switch: flag,
})

export default calls<BranchCalls>({
  '/store/lists': { input: z.object({ users_id: maybe(id) }), run: listStores },
  '/store/basicInfo': { admin: true, input: z.object({ id }), run: branchInfo },
  '/store/sub': {
    writes: true,
    admin: true,
    done: savedText,
    input: branchInput.partial().extend({
      ...accountInput,
      id: maybe(id),
      name: text(30).optional(),
      admin_id: maybe(id),
      jurisdictionList: rightsInput.optional(),
    }),
    run: saveBranch,
  },
  '/store/del': { writes: true, admin: true, input: z.object({ id }), run: deleteBranch },
})
