// The people who work in a store.
import { staffRights } from '@velmora/contract/rights'
import type { BookableStaff, EmployeeCalls, StaffForm, StaffRow } from '@velmora/contract/staff/staff'
import type { Flag, Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, asc, eq, getTableColumns, inArray, isNull, sql } from 'drizzle-orm'
import { z } from 'zod'
import { bookable_product, bookableIn, staff_product } from '../bookings/schema'
import { product } from '../items/schema'
import { pageOf } from '../platform/database/lists'
import { checkRow, deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { endSessions } from '../platform/http/session'
import { day, flag, id, maybe, money, oneOrTwo, optionalId, page, text } from '../platform/input'
import { codePicture } from '../platform/qr'
import { admin } from '../platform/schema'
import { needRight, notFound, refuse, type Shop } from '../platform/shop'
import { codeText } from './attendance/clock'
import { faultsOf } from './attendance/month'
import { job, staff } from './schema'

const { store_id: _, created_at: __, deleted_at: ___, secret, subscribe_all_product, ...record } = getTableColumns(staff)
const { id: staffId, name, avatar, mobile, job_id, job_number, is_subscribe, is_attendance, work_type, openid } = record
const jobColumns = { id: job.id, name: job.name }
/** Pay, identity cards and the like are for the employee's own page. */
const row = { id: staffId, name, avatar, mobile, job_id, job_number, is_subscribe, is_attendance, work_type, openid, job: jobColumns }

const selectStaff = (shop: Shop) => shop.tx.select(row).from(staff).leftJoin(job, eq(job.id, staff.job_id)).where(ownRows(shop, staff))

const bookable = {
  ...row,
  subscribe_all_product,
  staff_product: sql`(
    select coalesce(json_agg(json_build_object('product_id', product_id)), '[]') from ${staff_product}
    join ${bookable_product} using (product_id) join ${product} on ${product.id} = product_id
    where staff_id = ${staff.id} and ${bookableIn(staff.store_id)} and ${product.deleted_at} is null)`,
}

/** The employees, or those who can be booked (1) or cannot (0). */
export async function staffList(shop: Pick<Shop, 'tx' | 'store'>, { is_subscribe, ...page }: PageQuery & { is_subscribe?: Flag }) {
  const condition = and(ownRows(shop, staff), is_subscribe === undefined ? undefined : eq(staff.is_subscribe, is_subscribe))
  const rows = shop.tx.select(bookable).from(staff).leftJoin(job, eq(job.id, staff.job_id))
  return (await pageOf(shop, staff, condition, page, { order: [asc(staff.id)], rows })) as PagedList<BookableStaff>
}

/** Whom bills and orders name, by their ids. Whoever has been deleted still has his name. */
export async function staffByIds({ tx }: Pick<Shop, 'tx'>, ids: Id[]) {
  const columns = { id: staffId, name, avatar, mobile, job_id }
  const found = ids.length ? await tx.select(columns).from(staff).where(inArray(staffId, ids)) : []
  return new Map(found.map(person => [person.id, person]))
}

/** Says who can be booked, and whether for every service. */
export async function setBookable(
  shop: Shop,
  ids: Id[],
  fields: Partial<Record<'is_subscribe' | 'subscribe_all_product', Flag>>,
): Promise<null> {
  const changed = await shop.tx
    .update(staff)
    .set(fields)
    .where(and(ownRows(shop, staff), inArray(staff.id, ids)))
    .returning({ id: staff.id })
  if (changed.length < new Set(ids).size) refuse(notFound)
  return null
}

async function staffInfo(shop: Shop, sent: { id: number }) {
  const [found] = await shop.tx
    .select({ ...(staffRights.some(shop.can) ? record : row), job: jobColumns })
    .from(staff)
    .leftJoin(job, eq(job.id, staff.job_id))
    .where(and(ownRows(shop, staff), eq(staff.id, sent.id)))
  if (!found) refuse(notFound)
  return { staff: { ...(found as StaffRow), attendance: await faultsOf(shop, sent.id) } }
}

async function codeOf(shop: Shop, { id }: { id: number }) {
  const [found = refuse(notFound)] = await shop.tx
    .select({ id: staff.id, store_id: staff.store_id, secret })
    .from(staff)
    .where(and(ownRows(shop, staff), eq(staff.id, id)))
  return { url: codePicture(codeText(found)) }
}

/** Whoever keeps the clock-in list may say who is on it, and nothing else of anybody. */
const onlyClocking = ({ id: _, is_attendance: __, work_type: ___, ...others }: StaffForm) =>
  Object.values(others).every(value => value === undefined)

async function saveStaff(shop: Shop, form: StaffForm) {
  const { id, entry_time: entry_date, birthday: birthday_date, ...fields } = form
  if (!(id && shop.can('clockStaff') && onlyClocking(form))) needRight(shop, id ? 'editStuff' : 'addStuff')
  if (!id && !(fields.name && fields.mobile && fields.job_id)) refuse('请填写姓名、手机和岗位')
  await checkRow(shop, job, fields.job_id, 'commission')
  await saveRow(shop, staff, id, { ...fields, entry_date, birthday_date })
  return null
}

/** Whoever has left signs in no more. */
async function deleteStaff(shop: Shop, { id }: { id: Id }) {
  await deleteRow(shop, staff, id)
  const accounts = await shop.tx
    .update(admin)
    .set({ status: 2 })
    .where(and(eq(admin.staff_id, id), eq(admin.status, 1), eq(admin.is_admin, 0), isNull(admin.deleted_at)))
    .returning({ id: admin.id, username: admin.username })
  for (const { id } of accounts) await endSessions(shop.tx, id)
  return { disabled: accounts.map(({ username }) => username) }
}

const picture = text(500)
const rate = text(20)
const form = z
  .object({
    name: text(30, 1, '请输入姓名'),
    mobile: text(20, 1, '请输入正确手机号码'),
    job_id: optionalId,
    avatar: picture,
    id_back: picture,
    id_front: picture,
    job_number: text(20),
    salary: z.preprocess(value => (value === '' ? null : value), money.nullable()),
    gender: z.preprocess(value => Number(value ?? 0), z.literal([0, 1, 2])),
    entry_time: day,
    birthday: day,
    synopsis: text(100_000),
    remarks: text(100_000),
    goods_commission: rate,
    card_commission: rate,
    service_commission: rate,
    alone_commission: oneOrTwo,
    is_subscribe: flag,
    is_attendance: flag,
    work_type: z.preprocess(value => Number(value ?? 0), z.literal([0, 1, 2, 3])),
  })
  .partial()
  .extend({ id: maybe(id) })

export default calls<EmployeeCalls>({
  '/staff': { input: z.object({ ...page, is_subscribe: maybe(flag) }), run: staffList },
  '/staff/all': { run: async shop => ({ all: (await selectStaff(shop).orderBy(staff.id)) as StaffRow[] }) },
  // With pay and identity card, but for whoever only keeps the clock-in list.
  '/staff/info': { right: [...staffRights, 'clockStaff'], input: z.object({ id }), run: staffInfo },
  '/staff/qrcode': { right: [...staffRights, 'clockStaff'], input: z.object({ id }), run: codeOf },
  '/staff/post': { writes: true, anybody: 'what was sent says which right it takes', input: form, run: saveStaff },
  '/staff/del': {
    writes: true,
    right: 'deleteStuff',
    done: ({ disabled }) => `删除成功${disabled.length ? `，登录账号${disabled.join('、')}已停用` : ''}`,
    input: z.object({ id }),
    run: deleteStaff,
  },
})
