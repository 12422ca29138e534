// The accounts by which a chain's people sign in, each with what it may do in one store.
import { menuTree } from '@velmora/contract/rights'
import type {
  OperatorAccount,
  OperatorCalls,
  OperatorForm,
  OperatorRow,
  OperatorStatus,
  SavedOperator,
  TickedMenu,
} from '@velmora/contract/settings/operators'
import type { Flag, Id, PagedList } from '@velmora/contract/wire'
import { and, asc, desc, eq, inArray, isNull, ne, sql } from 'drizzle-orm'
import { z } from 'zod'
import { newPassword } from '../account/accounts'
import { passwordOf } from '../account/sign-in'
import { headStore, inChain, lockChain } from '../platform/chain'
import { pageOf } from '../platform/database/lists'
import { calls } from '../platform/http/calls'
import { forgiveAll } from '../platform/http/limits'
import { endSessions, hashPassword } from '../platform/http/session'
import { id, lines, maybe, onOff, optionalId, page, text } from '../platform/input'
import { admin, store } from '../platform/schema'
import { notFound, refuse, type Shop } from '../platform/shop'
import { staff } from '../staff/schema'

const rights = new Set(menuTree.flatMap(group => group.children!.map(item => item.id)))

const ofChain = (shop: Shop) =>
  and(isNull(admin.deleted_at), inArray(admin.store_id, shop.tx.select({ id: store.id }).from(store).where(inChain(shop))))

/** Where he works; nothing once that store has been deleted. */
const workplace = and(eq(store.id, admin.store_id), isNull(store.deleted_at))
const storeColumns = { id: store.id, nickname: store.nickname }

async function listOperators(shop: Shop, sent: { page?: number; limit?: number }) {
  const { id, name, username, status, is_admin } = admin
  const rows = shop.tx.select({ id, name, username, status, is_admin, store: storeColumns }).from(admin).leftJoin(store, workplace)
  const list = await pageOf(shop, admin, ofChain(shop), sent, { order: [desc(is_admin), asc(id)], rows })
  return list as PagedList<OperatorRow>
}

async function findOperator(shop: Shop, id: Id) {
  const [found] = await shop.tx
    .select({ account: admin, store: storeColumns, staff: { id: staff.id, name: staff.name } })
    .from(admin)
    .leftJoin(store, workplace)
    .leftJoin(staff, and(eq(staff.id, admin.staff_id), isNull(staff.deleted_at)))
    .where(and(eq(admin.id, id), ofChain(shop)))
  return found ?? refuse(notFound)
}

/** The tree of rights as an account has them. */
export const tickedMenus = (granted: Id[]): TickedMenu[] =>
  menuTree.map(({ children = [], ...group }) => {
    const items = children.map(item => ({ ...item, check: (granted.includes(item.id) ? 1 : 0) as Flag }))
    return { ...group, num: items.filter(item => item.check).length, children: items }
  })

async function operatorInfo(shop: Shop, sent: { id: Id }) {
  const { account, store, staff } = await findOperator(shop, sent.id)
  const { id, name, username, status, is_admin } = account
  const menus = is_admin ? [...rights] : account.menus.map(Number)
  return {
    info: { id, name, username, status, is_admin, menus, staff_id: staff?.id ?? null, staff } as OperatorAccount,
    store_info: store,
    allMenus: tickedMenus(menus),
  }
}

/** Accounts are named by their chain and counted: nobody gets the name of somebody who has left. */
async function nextUsername(shop: Shop): Promise<string> {
  const { id } = await headStore(shop)
  const [last] = await shop.tx
    .select({ number: sql<number>`coalesce(max(split_part(${admin.username}, '-', 2)::int), 0)` })
    .from(admin)
    .where(sql`${admin.username} ~ ${`^${id}-\\d{1,6}$`}`)
  return `${id}-${last!.number + 1}`
}

interface Account {
  name: string
  password?: string
  status: OperatorStatus
  store_id: Id
  menus: Id[]
  staff_id?: Id | null
}

export async function addOperator(shop: Shop, { password, menus, ...account }: Account): Promise<string> {
  if (!password) refuse('请输入密码')
  const password_hash = await hashPassword(password)
  await lockChain(shop)
  const username = await nextUsername(shop)
  await shop.tx.insert(admin).values({ ...account, username, password_hash, menus: menus.map(String), created_at: shop.now() })
  return username
}

/** With a new name and a new password an account has been handed on. What was done with it until now keeps the old name. */
async function successorOf({ tx, now }: Shop, id: Id, name: string): Promise<Id> {
  const [{ id: _, ...account } = refuse(notFound)] = await tx.select().from(admin).where(eq(admin.id, id)).for('no key update')
  if (account.name === name) return id
  await tx.update(admin).set({ deleted_at: now() }).where(eq(admin.id, id))
  await endSessions(tx, id)
  const [successor] = await tx.insert(admin).values(account).returning({ id: admin.id })
  return successor!.id
}

/** Whoever was signed in with what has changed is out at once. */
export async function changeOperator(shop: Shop, of: Id, { password, menus, ...changes }: Partial<Account>): Promise<SavedOperator> {
  const { tx } = shop
  const id = password && changes.name ? await successorOf(shop, of, changes.name) : of
  await tx
    .update(admin)
    .set({ id, ...changes, ...(menus && { menus: menus.map(String) }) })
    .where(eq(admin.id, id))
  if (password || changes.status === 2) await endSessions(tx, id)
  return password ? replacePassword(shop, id, password) : {}
}

async function replacePassword({ tx }: Shop, id: Id, password: string): Promise<SavedOperator> {
  await tx
    .update(admin)
    .set({ password_hash: await hashPassword(password) })
    .where(eq(admin.id, id))
  // Whoever forgot the old one may have tried too often.
  await forgiveAll(tx, passwordOf(id))
  // The account may have been handed on: whoever holds that phone would set himself a new password by SMS.
  const unbound = await tx
    .update(admin)
    .set({ mobile: '' })
    .where(and(eq(admin.id, id), ne(admin.mobile, '')))
    .returning({ id: admin.id })
  return unbound.length ? { unbound: true } : {}
}

/** He works with the employees of his own store, so there whoever he is must be found. */
async function checkPlace(shop: Shop, store_id: Id, staff_id: Id | null | undefined) {
  const { tx } = shop
  if (!(await tx.$count(store, and(eq(store.id, store_id), isNull(store.deleted_at), inChain(shop))))) refuse(notFound)
  const inThatStore = and(eq(staff.id, staff_id ?? 0), eq(staff.store_id, store_id), isNull(staff.deleted_at))
  if (staff_id && !(await tx.$count(staff, inThatStore))) refuse('只能绑定所选店铺的员工，请切换到该店铺后再绑定')
}

async function saveOperator(shop: Shop, { id, username: proposed, menus: ticked, ...form }: OperatorForm): Promise<SavedOperator> {
  const menus = ticked === undefined ? undefined : rightsInput.parse(ticked.split(',').filter(Boolean))
  const { name, password, status, store_id, staff_id } = form
  if (!id) {
    if (!name) refuse('请输入姓名')
    if (!store_id) refuse('请选择店铺')
    await checkPlace(shop, store_id, staff_id)
    const username = await addOperator(shop, { ...form, name, store_id, status: status ?? 1, menus: menus ?? refuse('请选择权限') })
    return username === proposed ? {} : { username }
  }
  const { account, staff } = await findOperator(shop, id)
  if (store_id || staff_id) await checkPlace(shop, store_id ?? account.store_id, staff_id === undefined ? staff?.id : staff_id)
  if (!account.is_admin) return changeOperator(shop, id, { ...form, menus })
  if (status === 2) refuse('管理员账号不能停用')
  if (password) refuse('请在“修改密码”中修改管理员的密码')
  return changeOperator(shop, id, { name, staff_id })
}

async function deleteOperator(shop: Shop, { id }: { id: Id }): Promise<null> {
  if ((await findOperator(shop, id)).account.is_admin) refuse('管理员账号不能删除')
  await shop.tx.update(admin).set({ deleted_at: shop.now() }).where(eq(admin.id, id))
  await endSessions(shop.tx, id)
  return null
}

/** Names the account where it is not the one that the phone showed. */
export const savedText = ({ username, unbound }: SavedOperator) =>
  `保存成功${username ? `，登录账号为${username}` : ''}${unbound ? '，原绑定手机号已解绑' : ''}`

/** Ids of rights. One that has been given up since is left out. */
export const rightsInput = lines(id)
  .transform(ids => ids.filter(id => rights.has(id)))
  .refine(ids => ids.length, '请选择权限')

export const accountInput = {
  username: text(50).optional(),
  password: maybe(newPassword),
  name: text(30, 1, '请输入姓名').optional(),
  status: onOff.optional(),
}

export default calls<OperatorCalls>({
  '/store/admin': { admin: true, input: z.object(page), run: listOperators },
  '/store/admin/getUsername': { admin: true, run: async shop => ({ username: await nextUsername(shop) }) },
  '/store/admin/info': { admin: true, input: z.object({ id }), run: operatorInfo },
  '/store/admin/post': {
    writes: true,
    admin: true,
    done: savedText,
    input: z.object({
      ...accountInput,
      id: maybe(id),
      store_id: maybe(id),
      staff_id: optionalId.optional(),
      menus: text(1000).optional(),
    }),
    run: saveOperator,
  },
  '/store/admin/del': { writes: true, admin: true, input: z.object({ id }), run: deleteOperator },
})
