// What a customer may add to an item, for its price.
import type { LabelCalls, LabelTitleForm, ProductLabelGroup } from '@velmora/contract/items/labels'
import { itemRights } from '@velmora/contract/rights'
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, isNull } from 'drizzle-orm'
import { z } from 'zod'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { id, json, maybe, money, text } from '../platform/input'
import type { Shop } from '../platform/shop'
import { label_group, labels } from './schema'

/** All groups, or those named. */
export async function labelGroups(shop: Shop, ids?: Id[]): Promise<ProductLabelGroup[]> {
  const rows = await shop.tx
    .select({
      group: { id: label_group.id, name: label_group.name },
      title: labels.title,
      label: { id: labels.id, name: labels.name, price: labels.price },
    })
    .from(label_group)
    .innerJoin(labels, and(eq(labels.label_group_id, label_group.id), isNull(labels.deleted_at)))
    .where(and(ownRows(shop, label_group, 'product'), ids && inArray(label_group.id, ids)))
    .orderBy(label_group.id, labels.place)
  const groups = new Map<Id, ProductLabelGroup>()
  for (const { group, title, label } of rows) {
    const { titles } = groups.get(group.id) ?? groups.set(group.id, { ...group, titles: [] }).get(group.id)!
    const question = titles.find(other => other.title === title)
    if (question) question.labels.push(label)
    else titles.push({ title, labels: [label] })
  }
  return [...groups.values()]
}

/** Labels come without ids. One that stays keeps its own, since bills refer to it. */
async function saveLabelGroup(shop: Shop, { id, name, titles }: { id?: Id; name: string; titles: LabelTitleForm[] }) {
  const label_group_id = await saveRow(shop, label_group, id, { name }, 'product')
  const before = await shop.tx
    .select()
    .from(labels)
    .where(and(eq(labels.label_group_id, label_group_id), isNull(labels.deleted_at)))
  const after = titles.flatMap(({ title, labels }) => labels.map(label => ({ title, ...label })))
  for (const [place, label] of after.entries()) {
    const known = before.findIndex(old => old.title === label.title && old.name === label.name)
    const [kept] = known < 0 ? [] : before.splice(known, 1)
    await saveRow(shop, labels, kept?.id, { ...label, label_group_id, place }, 'product')
  }
  for (const label of before) await deleteRow(shop, labels, label.id, 'product')
  return null
}

const titles = z
  .array(
    z.object({
      title: text(20, 1, '请输入标签标题名'),
      labels: z
        .array(z.object({ name: text(20, 1, '请输入标签名称'), price: money }))
        .min(1)
        .max(50),
    }),
  )
  .min(1, '请检查标签信息是否完整')
  .max(20)

export default calls<LabelCalls>({
  '/product/label/list': { run: async shop => ({ list: await labelGroups(shop) }) },
  '/product/label/form': {
    writes: true,
    right: itemRights,
    input: z.object({ id: maybe(id), name: text(20, 1, '请输入标签组名称'), titles: json(titles, []) }),
    run: saveLabelGroup,
  },
  '/product/label/delete': {
    writes: true,
    right: itemRights,
    input: z.object({ id }),
    run: (shop, group) => deleteRow(shop, label_group, group.id, 'product'),
  },
})
