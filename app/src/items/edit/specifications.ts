// What an item's specifications differ in, and one row for each combination of their values.
import type { ProductForm, SkuRow, SpecForm } from '@velmora/contract/items/products'
import { jsonText, type Id, type JsonText } from '@velmora/contract/wire'
import { reactive } from 'vue'
import { changed } from '@/components/forms/changed'

export interface SpecValue {
  title: string
  key: string | number
}

export interface SpecEntry {
  title: string
  /** The value being typed. */
  itemTitle: string
  items: SpecValue[]
}

/** What is said of one combination, as typed. */
export interface SpecRow {
  attr_name: string
  /** The keys of its values: by them a row is known again while specifications change. */
  attr_keys: string
  price: string
  vip_price: string
  cost: string
  stock: string
  bar_code: string
  integral_status: boolean
  integral: string
  id?: Id
  /** The stock when the item was loaded. */
  old_stock?: string
}

const emptyRow = { price: '', vip_price: '', cost: '', stock: '', bar_code: '', integral_status: false, integral: '' }

/** What can be typed for all rows at once. */
export const batchFields = [
  { key: 'price', name: '销售价格' },
  { key: 'vip_price', name: '会员价' },
  { key: 'cost', name: '商品进价' },
  { key: 'stock', name: '商品库存' },
] as const
export type BatchField = (typeof batchFields)[number]

let lastKey = 0
const createKey = () => (lastKey = Math.max(Date.now(), lastKey + 1))

/** The values of a specification's row. Of more values than names, the last name has the rest. */
function valuesOf(attr_name: string, names: number): string[] {
  const values = attr_name.split('-')
  return [...values.slice(0, names - 1), values.slice(names - 1).join('-')]
}

/**
 * The specifications of one item in an editor.
 * What cannot be done answers with the reason.
 */
export function useSpecifications() {
  const state = reactive({
    specs: [] as SpecEntry[],
    specGoods: [] as SpecRow[],
    batch: { price: '', vip_price: '', cost: '', stock: '' },
  })
  const specList = () => state.specs.filter(spec => spec.items.length)

  /** Makes the rows anew; a combination that stays keeps its row with all that was typed. */
  function createSpecGoods() {
    const known = new Map(state.specGoods.map(row => [row.attr_keys, row]))
    const lists = specList().map(spec => spec.items)
    const combinations = lists.reduce<SpecValue[][]>((all, values) => all.flatMap(one => values.map(value => [...one, value])), [[]])
    state.specGoods = (lists.length ? combinations : []).map(values => {
      const attr_keys = values.map(value => value.key).join()
      return known.get(attr_keys) ?? { ...emptyRow, attr_name: values.map(value => value.title).join('-'), attr_keys }
    })
  }

  function specItemAdd(spec: SpecEntry): string | void {
    const title = spec.itemTitle.trim()
    if (!title) return
    if (title.includes('-')) return '规格值不能包含“-”'
    if (spec.items.some(value => value.title === title)) return '已有相同规格值'
    spec.items.push({ title, key: createKey() })
    spec.itemTitle = ''
    createSpecGoods()
  }

  /** With the first value of another specification each combination is a new one: what was typed of the rows goes. */
  const emptiesRows = (spec: SpecEntry) =>
    !spec.items.length &&
    !!spec.itemTitle.trim() &&
    state.specGoods.some(row => row.id || row.bar_code || batchFields.some(({ key }) => row[key]))

  /** Fills in every row what was typed for all of them. */
  function batchSure() {
    for (const { key } of batchFields) {
      if (state.batch[key]) for (const row of state.specGoods) row[key] = state.batch[key]
      state.batch[key] = ''
    }
  }

  return Object.assign(state, {
    specItemAdd,
    emptiesRows,
    batchSure,
    specAdd(): string | void {
      if (state.specs.at(-1)?.items.length === 0) return '请填写规格值'
      state.specs.push({ title: '', itemTitle: '', items: [] })
    },
    /** When the user leaves a name. */
    specInput(spec: SpecEntry): string | void {
      if (spec.title.includes(',')) {
        spec.title = spec.title.replaceAll(',', '')
        return '规格名不能包含“,”'
      }
      if (state.specs.some(other => other !== spec && other.title && other.title === spec.title)) return '已有相同规格名'
    },
    specItemDel(spec: SpecEntry, value: SpecValue) {
      spec.items.splice(spec.items.indexOf(value), 1)
      createSpecGoods()
    },
    specDel(spec: SpecEntry) {
      state.specs.splice(state.specs.indexOf(spec), 1)
      createSpecGoods()
    },
    /** Takes an item apart into what it was made of. */
    mulSpecDealer(rows: SkuRow[]) {
      const names = rows[0]!.attr_title.split(',')
      state.specs = names.map(title => ({ title, itemTitle: '', items: [] }))
      rows.forEach((row, at) =>
        valuesOf(row.attr_name, names.length).forEach((title, position) => {
          const { items } = state.specs[position]!
          if (!items.some(value => value.title === title)) items.push({ title, key: `${at}${position}` })
        }),
      )
      createSpecGoods()
      const loaded = new Map(rows.map(row => [row.attr_name, row]))
      for (const row of state.specGoods) {
        const old = loaded.get(row.attr_name)
        if (!old) continue
        const stock = String(old.stock)
        Object.assign(row, {
          id: old.id,
          price: old.price,
          vip_price: old.vip_price ?? '',
          cost: old.cost ?? '',
          stock,
          old_stock: stock,
          bar_code: old.bar_code,
          integral_status: old.integral > 0,
          integral: old.integral ? String(old.integral) : '',
        })
      }
    },
    /** What is saved of them, or why they cannot be saved yet. What was typed and not confirmed counts too. */
    result(): { attr_title: string; attrs: JsonText<SpecForm[]> } | string {
      for (const spec of state.specs) {
        const refusal = emptiesRows(spec) ? `请先添加或清空“${spec.itemTitle}”` : specItemAdd(spec)
        if (refusal) return refusal
      }
      batchSure()
      const used = specList()
      if (!used.length) return '请添加至少一个规格'
      if (used.some(spec => !spec.title.trim())) return '请填写规格名'
      if (state.specGoods.some(row => !row.price)) return '请填写销售价格'
      return {
        attr_title: used.map(spec => spec.title.trim()).join(),
        attrs: jsonText(
          state.specGoods.map(({ attr_keys, integral_status, integral, ...row }) => ({
            ...row,
            integral: integral_status ? Number(integral) : 0,
          })),
        ),
      }
    },
  })
}

/** Of the specifications that came, only what is another now: somebody else may have changed the rest. */
export function changedRows(now: JsonText<SpecForm[]>, before: JsonText<SpecForm[]>): Pick<ProductForm, 'attrs' | 'shown_attrs'> {
  const came = JSON.parse(before) as SpecForm[]
  const rows = (JSON.parse(now) as SpecForm[]).map(row => {
    const { id, attr_name, old_stock } = row
    const old = id && came.find(other => other.id === id)
    return old ? { ...changed(row, old), id, attr_name, old_stock } : row
  })
  return { attrs: jsonText(rows), shown_attrs: jsonText(came.map(row => row.attr_name ?? '')) }
}

export type Specifications = ReturnType<typeof useSpecifications>
