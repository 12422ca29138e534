// Adding members, changing what is known of them, deleting them and bringing them back.
import type { FieldValue } from '@velmora/contract/members/fields'
import type { ProfileCalls, MemberForm, MemberRecord, OnOff } from '@velmora/contract/members/profile'
import type { VehicleForm } from '@velmora/contract/members/vehicles'
import type { Right } from '@velmora/contract/rights'
import type { Flag, Id } from '@velmora/contract/wire'
import { and, desc, eq, isNotNull, ne } from 'drizzle-orm'
import { z } from 'zod'
import { confirmPassword } from '../../account/sign-in'
import { databaseCode, inSavepoint } from '../../platform/database/database'
import { ownRows } from '../../platform/database/rows'
import { isVisible } from '../../platform/database/visible'
import { readTime } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { guarded } from '../../platform/http/limits'
import { hashPassword, pass, samePassword } from '../../platform/http/session'
import { day, days, flag, id, json, lines, moment, onOff, optionalId, password, text } from '../../platform/input'
import { codePicture } from '../../platform/qr'
import { needRight, notFound, refuse, type Shop, type Steps } from '../../platform/shop'
import { renewReminders } from '../care/reminders'
import { member_log, users } from '../schema'
import { keepPaidGrades } from '../standing'
import { fieldValues, saveValues, valuesOf } from './fields'
import { noteGrades } from './levels'
import { allMembers, indexForSearch, listMembers, memberQuery, recountMembers } from './list'
import { findLevel, memberRecord, memberRecords, readMember } from './record'
import { checkReferrer } from './referrers'
import { isBare, namedPlates, saveVehicles, vehicle } from './vehicles'

type Member = typeof users.$inferSelect
type Form = Omit<MemberForm, 'field' | 'cars'> & { field?: FieldValue[]; cars?: VehicleForm[] }

const alreadyMember = '该手机号已是会员'

export async function saveMember(shop: Shop, form: Form): Promise<{ users_id: Id }> {
  const before = form.id ? await readMember(shop, form.id) : undefined
  const changes = await changesOf(shop, form, before)
  const changed = before ? changedIn(before, changes) : []
  const cars = [...(await namedPlates(shop, form, before)), ...(form.cars ?? [])]
  if (before) await checkRights(shop, before, changed, { ...form, cars })
  // Invented members would bring their referrer money.
  else if (form.parent_id) needRight(shop, 'addCard', 'recommendReturn')
  const regraded = before ? changed.some(key => key.startsWith('level_')) : !!form.level_id
  // A grade given by hand does not depend on what gave him others.
  if (regraded) changes.grades = []
  const users_id = await writeMember(shop, before?.id, changes).catch(error =>
    databaseCode(error) === '23505' ? refuse(alreadyMember) : Promise.reject(error),
  )

  if (regraded) await noteGrades(shop, [users_id])
  if (form.field) await saveValues(shop, 1, users_id, form.field)
  await saveVehicles(shop, users_id, cars)
  await indexForSearch(shop, users_id)
  await renewReminders(shop, users_id)
  if (!before) recountMembers(shop)
  if (form.parent_id && form.parent_id !== before?.parent_id)
    for (const hear of shop.hooks.afterReferral) await inSavepoint(shop, `the referrer of ${users_id}`, shop => hear(shop, users_id))
  return { users_id }
}

/** What a member says while he buys a card: his number, unless he has one, and that he wants to sign for what it pays. */
export async function noteAtCounter(shop: Shop, id: Id, { mobile = '', signs = false }: { mobile?: string; signs?: boolean }) {
  const known = await readMember(shop, id)
  if (signs) await writeMember(shop, id, { is_autograph: 2 })
  if (known.mobile || !mobile) return
  if (!/^\d{11}$/.test(mobile)) refuse('手机号不正确')
  const taken = '该会员已存在'
  if (await findByMobile(shop, mobile, id)) refuse(taken)
  await writeMember(shop, id, { mobile }).catch(error => (databaseCode(error) === '23505' ? refuse(taken) : Promise.reject(error)))
  await indexForSearch(shop, id)
}

/** The columns that the form changes, checked. */
async function changesOf(shop: Shop, form: Form, before?: Member): Promise<Partial<Member>> {
  const { id: _, field: __, cars: ___, car_numbers: ____, mobile, password, level_finishtime, insure_expire, ...fields } = form
  // At the counter he may begin with no more than his number.
  if (before ? form.name === '' : !form.name && !mobile) refuse('请输入姓名')
  if (form.car_number && form.car_number !== before?.car_number && ![7, 8].includes([...form.car_number].length)) refuse('请输入正确车牌号')
  // A number that was shown without its middle has not been changed.
  const number = mobile?.includes('****') ? undefined : mobile
  if (number && number !== before?.mobile && (await findByMobile(shop, number, before?.id))) refuse(alreadyMember)
  if (password && !/^\d{6}$/.test(password)) refuse('密码格式不正确')
  if (form.password_open === 2 && !password && !before?.password_hash) refuse('请输入扣卡密码')
  if (form.level_id) await findLevel(shop, form.level_id)
  if (form.level_id && before) await keepPaidGrades(shop, eq(users.id, before.id), form.level_id)
  if (form.parent_id && form.parent_id !== before?.parent_id) await checkReferrer(shop, form.parent_id, before?.id)
  const over = before?.level_finishtime && before.level_finishtime <= shop.now()
  return {
    ...fields,
    ...(number !== undefined && { mobile: number }),
    ...(password && { password_hash: await hashPassword(password) }),
    // Another grade does not end with the one before, nor does the same one that is given again.
    ...((level_finishtime !== undefined || (form.level_id !== undefined && (over || form.level_id !== before?.level_id))) && {
      level_finishtime: readTime(level_finishtime),
    }),
    ...(insure_expire !== undefined && { insure_expire: readTime(insure_expire) }),
  }
}

const changedIn = (before: Member, changes: Partial<Member>) =>
  Object.entries(changes).flatMap(([key, value]) => (String(before[key as keyof Member] ?? '') === String(value ?? '') ? [] : key))

const ownRights: Partial<Record<string, Right>> = { level_id: 'mydiscount', level_finishtime: 'mydiscount', parent_id: 'recommendReturn' }

/** A grade and a referrer, who is paid for him, are changed from the member's page, everything else in the form: each has its own right. */
async function checkRights(shop: Shop, { id }: Member, changed: string[], form: Form) {
  const neededRights = new Set(changed.map(key => ownRights[key] ?? 'editMember'))
  if (form.field) neededRights.add('editMember')
  // Whoever scans a plate may add it to the member whose car it is.
  if (!form.cars?.every(isBare) || (form.cars.length && !shop.can('scanCarLicense'))) neededRights.add('editMember')
  // Whoever sells a newcomer his first card may complete his record, too.
  if (shop.can('addCard') && !(await shop.tx.$count(member_log, eq(member_log.users_id, id)))) {
    neededRights.delete('editMember')
    neededRights.delete('recommendReturn')
  }
  for (const right of neededRights) needRight(shop, right)
}

async function writeMember({ tx, store, now }: Shop, id: Id | undefined, changes: Partial<Member>): Promise<Id> {
  if (!id)
    return (
      await tx
        .insert(users)
        .values({ ...changes, store_id: store, created_at: now() })
        .returning({ id: users.id })
    )[0]!.id
  if (Object.keys(changes).length) await tx.update(users).set(changes).where(eq(users.id, id))
  return id
}

/** The member with this number, in any store that shares its members. Stores that each knew him before that go on with their own record. */
export async function findByMobile(shop: Shop, mobile: string, except: Id = 0): Promise<Id | undefined> {
  const [found] = await shop.tx
    .select({ id: users.id })
    .from(users)
    .where(and(eq(users.mobile, mobile), ne(users.id, except), ownRows(shop, users, 'users')))
    .orderBy(desc(eq(users.store_id, shop.store)), users.id)
    .limit(1)
  return found?.id
}

/** The member with this number: whoever is new to the store becomes one. */
export async function memberWithNumber(shop: Shop, { mobile, name }: { mobile: string; name: string }): Promise<Id> {
  const known = await findByMobile(shop, mobile)
  if (known) return known
  const [made] = await shop.tx
    .insert(users)
    .values({ store_id: shop.store, mobile, name, created_at: shop.now() })
    .onConflictDoNothing()
    .returning({ id: users.id })
  // Somebody may have added him at this moment.
  if (!made) return (await findByMobile(shop, mobile)) ?? refuse(alreadyMember)
  await indexForSearch(shop, made.id)
  recountMembers(shop)
  return made.id
}

async function knownMember(shop: Shop, { mobile }: { mobile: string }): Promise<{ is_exist: Flag; user_id?: Id; user?: MemberRecord }> {
  const user_id = mobile ? await findByMobile(shop, mobile) : undefined
  return user_id ? { is_exist: 1, user_id, user: (await memberRecords(shop, [user_id]))[0]! } : { is_exist: 0 }
}

/** What he owns stays, for the day that he comes back. */
async function deleteMember(steps: Steps, { id, password }: { id: Id; password: string }): Promise<null> {
  await confirmPassword(steps, { password })
  return steps.transact(async shop => {
    await readMember(shop, id)
    await shop.tx.update(users).set({ deleted_at: shop.now() }).where(eq(users.id, id))
    recountMembers(shop)
    return null
  })
}

/** To switch it off needs no password. */
async function setPassword(
  shop: Shop,
  { users_id: id, password, password_open }: { users_id: Id; password: string; password_open: OnOff },
) {
  const on = password_open === 2
  if (on && !password && !(await readMember(shop, id)).password_hash) refuse('密码不能为空')
  await saveMember(shop, { id, password_open, ...(on && { password }) })
  return null
}

/** Opens his cards for one bill. Whoever guesses is stopped before he gets anywhere. */
async function checkPassword(steps: Steps, { users_id, password }: { users_id: Id; password: string }): Promise<null> {
  const { account, hash } = await steps.transact(async shop => ({
    account: shop.admin.id,
    hash: (await readMember(shop, users_id)).password_hash,
  }))
  await guarded(steps, `cards of ${users_id} by ${account}`, { each: 5, all: 5, minutes: 10 }, async () => {
    if (!(await samePassword(password, hash))) refuse('密码错误')
  })
  await steps.transact(shop => pass(shop.tx, shop.session, users_id))
  return null
}

async function restoreMember(shop: Shop, { ids: id }: { ids: Id }): Promise<null> {
  const [gone] = await shop.tx
    .select()
    .from(users)
    .where(and(eq(users.id, id), isNotNull(users.deleted_at), isVisible(shop, 'users', users.store_id)))
  if (!gone) refuse(notFound)
  if (gone.mobile && (await findByMobile(shop, gone.mobile))) refuse('该手机号已有新会员，请先修改新会员的手机号')
  await writeMember(shop, id, { deleted_at: null })
  recountMembers(shop)
  return null
}

/** The picture of the code by which a member is known. */
async function codeOf(shop: Shop, { id }: { id: Id }): Promise<{ url: string }> {
  const { store_id, secret } = await readMember(shop, id)
  return { url: codePicture(`member/${store_id}/${id}/${secret}`) }
}

/** Not a date, since a lunar month may have thirty days where the solar one has fewer. */
const birthday = text(20).transform((text, context) => {
  const [, year, month, day] = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})$/.exec(text) ?? []
  if (text && !(Number(month) >= 1 && Number(month) <= 12 && Number(day) >= 1 && Number(day) <= 31)) {
    context.addIssue({ code: 'custom', message: '日期有误' })
  }
  return text && `${year}-${month?.padStart(2, '0')}-${day?.padStart(2, '0')}`
})

const form = z
  .object({
    id: optionalId,
    name: text(50),
    mobile: text(20),
    avatar: text(500),
    card_number: text(50),
    gender: text(1),
    birthday_type: flag,
    birthday,
    remark: text(2000),
    password_open: onOff,
    password: text(20),
    is_autograph: onOff,
    level_id: optionalId,
    level_finishtime: moment,
    parent_id: optionalId,
    car_number: text(20),
    car_numbers: text(500),
    insure_expire: day,
    insure_remind: days,
    field: json(fieldValues, []),
    cars: json(lines(vehicle), []),
  })
  .partial()

export default calls<ProfileCalls>({
  '/users': { input: memberQuery, run: listMembers },
  '/users/all/id': { input: memberQuery, run: allMembers },
  '/users/info': {
    input: z.object({ id }),
    run: async (shop, { id }) => ({ user: await memberRecord(shop, id), field: (await valuesOf(shop, 1, [id])).get(id)! }),
  },
  '/users/exist': { input: z.object({ mobile: text(20) }), run: knownMember },
  '/users/post': { writes: true, anybody: 'what was sent says which right it takes', input: form, run: saveMember },
  '/users/del': { writes: true, admin: true, done: '删除成功', input: z.object({ id, password }), steps: deleteMember },
  '/users/password': {
    writes: true,
    right: 'editMember',
    input: z.object({ users_id: id, password: text(20), password_open: onOff }),
    run: setPassword,
  },
  '/users/checkPassword': {
    writes: true,
    anybody: 'everybody at the counter may',
    input: z.object({ users_id: id, password }),
    steps: checkPassword,
  },
  '/users/restore': { writes: true, anybody: 'everybody at the counter may', input: z.object({ ids: id }), run: restoreMember },
  '/users/qrcode': { input: z.object({ id }), run: codeOf },
})
