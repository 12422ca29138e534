// Fields that a store adds to its members, car orders and vehicles.
import type { CustomField, FieldCalls, FieldValue } from '@velmora/contract/members/fields'
import type { Id } from '@velmora/contract/wire'
import { and, desc, eq, inArray, sql } from 'drizzle-orm'
import { z } from 'zod'
import { idsOf } from '../../platform/database/rows'
import { isVisible } from '../../platform/database/visible'
import { calls } from '../../platform/http/calls'
import { count, id, json, lines, optionalId, text } from '../../platform/input'
import { readSetting, saveSetting } from '../../platform/settings'
import { needRight, notFound, refuse, type Shop } from '../../platform/shop'
import { users_field, users_field_value } from '../schema'

type Kind = CustomField['type']

const kindOf = (type?: number): Kind => (type === 2 || type === 3 ? type : 1)

export async function fieldsOf(shop: Shop, type?: number): Promise<CustomField[]> {
  const rows = await shop.tx
    .select({ id: users_field.id, name: users_field.name, type: users_field.type })
    .from(users_field)
    .where(and(eq(users_field.type, kindOf(type)), isVisible(shop, 'users', users_field.store_id)))
    .orderBy(desc(users_field.id))
  return rows.map(row => ({ ...row, type: kindOf(row.type) }))
}

async function saveField(shop: Shop, { id, name, type }: { id?: Id | null; name: string; type?: number }): Promise<CustomField> {
  if (!id) {
    const [made] = await shop.tx
      .insert(users_field)
      .values({ store_id: shop.store, name, type: kindOf(type), created_at: shop.now() })
      .returning()
    return { id: made!.id, name, type: kindOf(type) }
  }
  needRight(shop, 'editMember')
  const [saved] = await shop.tx.update(users_field).set({ name }).where(ownField(shop, id)).returning()
  return saved ? { id, name, type: kindOf(saved.type) } : refuse(notFound)
}

/** Takes the field away together with what anybody has in it. */
async function deleteField(shop: Shop, { id }: { id: Id }): Promise<null> {
  const gone = await shop.tx.delete(users_field).where(ownField(shop, id)).returning({ id: users_field.id })
  return gone.length ? null : refuse(notFound)
}

const ownField = (shop: Shop, id: Id) => and(eq(users_field.id, id), isVisible(shop, 'users', users_field.store_id))

/** The fields of each of these members, orders or vehicles, with what they hold. */
export async function valuesOf(shop: Shop, type: Kind, owners: Id[]): Promise<Map<Id, CustomField[]>> {
  const fields = await fieldsOf(shop, type)
  const held =
    fields.length && owners.length
      ? await shop.tx
          .select()
          .from(users_field_value)
          .where(and(inArray(users_field_value.owner_id, owners), inArray(users_field_value.field_id, idsOf(fields))))
      : []
  const value = (owner: Id, field: Id) => held.find(row => row.owner_id === owner && row.field_id === field)?.value ?? ''
  return new Map(owners.map(owner => [owner, fields.map(field => ({ ...field, value: value(owner, field.id) }))]))
}

export async function saveValues(shop: Shop, type: Kind, owner_id: Id, values: FieldValue[]) {
  const fields = new Set((await fieldsOf(shop, type)).map(({ id }) => id))
  const known = new Map(values.filter(({ id }) => fields.has(id)).map(({ id, value = '' }) => [id, value]))
  if (!known.size) return
  await shop.tx
    .insert(users_field_value)
    .values([...known].map(([field_id, value]) => ({ owner_id, field_id, value })))
    .onConflictDoUpdate({ target: [users_field_value.owner_id, users_field_value.field_id], set: { value: sql`excluded.value` } })
}

/** What a form says of the fields. */
export const fieldValues = lines(z.object({ id, value: text(500).optional() }))

/** Which rows of the member form stand in the open: the store's employees share the form. */
export const openRows = async (shop: Shop) => (await readSetting(shop, 'column_sort', { list: [] as string[] })).list

export default calls<FieldCalls>({
  '/users/field': { input: z.object({ type: count.optional() }), run: async (shop, { type }) => ({ list: await fieldsOf(shop, type) }) },
  '/users/field/post/one': {
    writes: true,
    anybody: 'everybody at the counter may',
    input: z.object({ id: optionalId.optional(), name: text(20, 1, '请填写需要添加的字段名'), type: count.optional() }),
    run: saveField,
  },
  '/users/field/del': { writes: true, right: 'editMember', input: z.object({ id }), run: deleteField },
  '/column_sort': {
    writes: true,
    anybody: 'everybody at the counter may',
    input: z.object({ data: json(lines(text(20), 50), []) }),
    run: async (shop, { data }) => (await saveSetting(shop, 'column_sort', { list: data }), null),
  },
})
