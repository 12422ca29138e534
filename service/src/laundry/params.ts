// The words in which garments are described, and what is offered on top of the washing.
import {
  LaundrySettingType,
  laundrySettingNames,
  type LaundryParamForm,
  type LaundrySettingCalls,
} from '@velmora/contract/laundry/settings'
import type { Id } from '@velmora/contract/wire'
import { and, eq, ne } from 'drizzle-orm'
import { z } from 'zod'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls, type Read } from '../platform/http/calls'
import { code, id, maybe, money, page, text } from '../platform/input'
import { needRight, type Shop } from '../platform/shop'
import { clothes_param } from './schema'

const { addon } = LaundrySettingType

async function paramsOf(shop: Shop, { type, page = 1, limit = 1000 }: { type?: LaundrySettingType; page?: number; limit?: number }) {
  const rows = await shop.tx
    .select()
    .from(clothes_param)
    .where(and(ownRows(shop, clothes_param), type ? eq(clothes_param.type, type) : ne(clothes_param.type, addon)))
    .orderBy(clothes_param.type, clothes_param.id)
    .limit(limit)
    .offset((page - 1) * limit)
  return rows.map(({ id, type, name, code, image }) => ({ id, type, name, code, image, type_name: laundrySettingNames[type] }))
}

async function addonsOf(shop: Shop) {
  const { id, no, name, price } = clothes_param
  return shop.tx
    .select({ id, no, name, price })
    .from(clothes_param)
    .where(and(ownRows(shop, clothes_param), eq(clothes_param.type, addon)))
    .orderBy(id)
}

/** Whoever looks after the words may correct them; to add one takes a right. */
async function save(shop: Shop, { id, ...param }: Read<LaundryParamForm>) {
  if (!id) needRight(shop, 'memberLevel')
  await saveRow(shop, clothes_param, id || undefined, param as typeof clothes_param.$inferInsert)
  return null
}

const remove = (shop: Shop, param: { id: Id }) => deleteRow(shop, clothes_param, param.id)

const paramInput = { id: maybe(id), name: text(50, 1, '请输入名称'), code: text(50), image: text(500), no: text(50), price: money }
const word = code(LaundrySettingType).refine(type => type !== addon)
const corrects = 'whoever uses the words may correct them; to add one takes a right'

type ParamCalls = Pick<LaundrySettingCalls, Extract<keyof LaundrySettingCalls, `/clothes/param/${string}`>>

export default calls<ParamCalls>({
  '/clothes/param/list': {
    input: z.object({ page: page.page.optional(), limit: page.limit.optional(), type: maybe(word) }),
    run: paramsOf,
  },
  '/clothes/param/form': { writes: true, anybody: corrects, done: '保存成功', input: z.object({ ...paramInput, type: word }), run: save },
  '/clothes/param/delete': { writes: true, anybody: corrects, done: '删除成功', input: z.object({ id }), run: remove },
  '/clothes/param/standAddonList': { run: addonsOf },
  '/clothes/param/standAddonForm': {
    writes: true,
    anybody: corrects,
    done: '保存成功',
    input: z.object({
      ...paramInput,
      type: z
        .unknown()
        .optional()
        .transform(() => addon),
    }),
    run: save,
  },
  '/clothes/param/standAddonDelete': { writes: true, anybody: corrects, done: '删除成功', input: z.object({ id }), run: remove },
})
