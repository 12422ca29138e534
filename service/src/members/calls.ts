import type { MemberCalls } from '@velmora/contract/members'
import type { Id } from '@velmora/contract/wire'
import { z } from 'zod'
import { settleFeedback } from '../home/feedback'
import { calls } from '../platform/calls'
import { count, day, flag, id, json, moment, optionalId, page, text } from '../platform/input'
import { Decimal } from '../platform/money'
import { codePicture } from '../platform/qr'
import { need, type Shop } from '../platform/shop'
import { bookDeposit, depositHistory, depositsOf } from './deposits'
import { deleteField, fieldsOf, saveField, valuesOf } from './fields'
import { levelsOf } from './levels'
import { listMembers } from './list'
import { readMember, memberRecord } from './record'
import { deleteMember, knownMember, restoreMember, saveMember } from './save'
import { deleteTrack, saveTrack, track, tracksOf } from './tracks'
import { vehiclesOf } from './vehicles'
import { clearWarnings, countWarnings, handleWarning, listWarnings, warningsOf } from './warnings'

const onOff = z.coerce.number().pipe(z.union([z.literal(1), z.literal(2)]))
const values = z.array(z.object({ id, value: text(500).optional() }))
const pictures = z.array(text(500)).max(50)

const vehicle = z.object({
  id: id.optional(),
  license: text(20),
  model: text(100).optional(),
  vin: text(100).optional(),
  vin_image: text(500).optional(),
  engine_no: text(100).optional(),
  jiaoqiangxian: day.optional(),
  shangyexian: day.optional(),
  nianjian: day.optional(),
  images: pictures.optional(),
  field: values.optional(),
})

const member = z.object({
  id: optionalId.optional(),
  name: text(50).optional(),
  mobile: text(20).optional(),
  avatar: text(500).optional(),
  card_number: text(50).optional(),
  gender: text(1).optional(),
  birthday_type: flag.optional(),
  birthday: birthday().optional(),
  remark: text(2000).optional(),
  password_open: onOff.optional(),
  password: text(20).optional(),
  is_autograph: onOff.optional(),
  level_id: optionalId.optional(),
  level_finishtime: moment.optional(),
  parent_id: optionalId.optional(),
  car_number: text(20).optional(),
  car_numbers: text(500).optional(),
  insure_expire: day.optional(),
  insure_remind: count.optional(),
  field: json(values, []).optional(),
  cars: json(z.array(vehicle), []).optional(),
})

/** Not a date, since a lunar month may have thirty days where the solar one has fewer. */
function birthday() {
  return text(20).transform((text, context) => {
    const [, year, month, day] = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})$/.exec(text) ?? []
    if (text && !(Number(month) >= 1 && Number(month) <= 12 && Number(day) >= 1 && Number(day) <= 31)) {
      context.addIssue({ code: 'custom', message: '日期有误' })
    }
    return text && `${year}-${month?.padStart(2, '0')}-${day?.padStart(2, '0')}`
  })
}

const choice = text(50).optional()
const query = z.object({
  ...page,
  name: text(50).optional(),
  is_sleep: flag.optional(),
  is_arrears: flag.optional(),
  consume_ten: flag.optional(),
  is_zero: flag.optional(),
  is_delete: flag.optional(),
  for_consume: flag.optional(),
  is_son: flag.optional(),
  is_parent: flag.optional(),
  parent_id: z.preprocess(value => value || undefined, id.optional()),
  card_type: choice,
  user_level: choice,
  birthday: choice,
  money: choice,
  consume: choice,
  unconsume: choice,
})

const quantity = z
  .preprocess(value => String(value ?? ''), z.string())
  .refine(text => /^\d{1,8}(\.\d{1,2})?$/.test(text) && new Decimal(text).gt(0), '请输入正确的数量')

/** The picture of the code by which a member is known. */
async function codeOf(shop: Shop, { id }: { id: Id }): Promise<{ url: string }> {
  const { store_id } = await readMember(shop, id)
  return { url: codePicture(`member/${store_id}/${id}`) }
}

/** A member's feedback, or what a reminder is about. */
function settle(shop: Shop, { type, ...sent }: { id: Id; remark?: string; type?: number }) {
  if (type !== memberFeedback) return handleWarning(shop, sent)
  need(shop, 'memberFeedback')
  return settleFeedback(shop, sent)
}
const memberFeedback = 5

export default calls<MemberCalls>({
  '/users': { input: query, run: listMembers },
  '/users/info': {
    input: z.object({ id }),
    run: async (shop, { id }) => ({ user: await memberRecord(shop, id), field: (await valuesOf(shop, 1, [id])).get(id)! }),
  },
  '/users/exist': { input: z.object({ mobile: text(20) }), run: knownMember },
  '/users/post': { writes: true, input: member, run: saveMember },
  '/users/del': { writes: true, admin: true, done: '删除成功', input: z.object({ id, password: z.string().max(200) }), steps: deleteMember },
  '/users/restore': { writes: true, input: z.object({ ids: id }), run: restoreMember },
  '/users/qrcode': { input: z.object({ id }), run: codeOf },
  '/levelSet/levelList': { input: z.object(page), run: levelsOf },
  '/users/field': { input: z.object({ type: count.optional() }), run: async (shop, { type }) => ({ list: await fieldsOf(shop, type) }) },
  '/users/field/post/one': {
    writes: true,
    input: z.object({ id: optionalId.optional(), name: text(20, 1, '请填写需要添加的字段名'), type: count.optional() }),
    run: saveField,
  },
  '/users/field/del': { writes: true, input: z.object({ id }), run: deleteField },
  '/users/cars': { input: z.object({ user_id: id }), run: vehiclesOf },

  '/users/warning/count': { run: countWarnings },
  '/users/warning/list1': { input: z.object({ ...page, status: flag.optional() }), run: listWarnings },
  '/users/warning/list2': { input: z.object({ ...page, users_id: id }), run: warningsOf },
  '/users/warning/clear': { writes: true, done: '处理成功', input: z.object({ id, remark: text(2000).optional(), type: count }), run: settle },
  '/users/warning/clearAll': { writes: true, run: clearWarnings },

  '/users/track/all': { input: z.object({ users_id: id }), run: tracksOf },
  '/users/track/info': { input: z.object({ id }), run: track },
  '/users/track/post': {
    writes: true,
    input: z.object({ users_id: id, id: optionalId.optional(), content: text(5000).optional(), images: text(20_000).optional() }),
    run: saveTrack,
  },
  '/users/track/del': { writes: true, input: z.object({ id }), run: deleteTrack },

  '/stash/index': { input: z.object({ user_id: id }), run: depositsOf },
  '/stash/form': {
    writes: true,
    input: z.object({ user_id: id, type: onOff, products: json(z.array(z.object({ id, number: quantity })), []), remark: text(2000).optional() }),
    run: bookDeposit,
  },
  '/stash/history': { input: z.object({ ...page, user_id: id }), run: depositHistory },
})
