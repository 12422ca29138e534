import type { CarOrder, CarOrderForm } from '@velmora/contract/cars/orders'
import { beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { show } from '@/platform/testing'
import { newOrder } from './order'
import { useSavedOrder } from './useSavedOrder'

const asked = vi.spyOn(dialogs, 'confirmed').mockResolvedValue(true)
const unit = (product: number, ...staffs: number[]) => ({
  product: { id: product, price: '10.00' },
  staffs: staffs.map(id => ({ staff: { id, name: '' }, is_zd: 0 })),
})

/** What the service has, and what it was sent; `lost`: how many of its next replies never arrive. */
let stored: Partial<CarOrder>
let posts: { key: string; body: CarOrderForm }[]
let lost = 0

beforeEach(() => {
  asked.mockClear()
  posts = []
  stored = { revision: 1, remark: '', mileage: '', received_at: '2027-01-02 08:30:15', finished_at: '', images: [], staffs: [] }
  Object.assign(stored, { products: [unit(1, 5), unit(1), unit(2)], custom: '[{"name":"未填写项目名称","price":"60.00"}]' })
  const answers = new Map<string, object>()
  vi.stubGlobal('fetch', async (url: string, { body, headers }: { body: string; headers: Record<string, string> }) => {
    const reply = (data: unknown, code = 0) => new Response(JSON.stringify({ code, msg: '', data }))
    if (url.endsWith('/car/detail')) return reply(stored)
    const key = headers['Request-Key']!
    const { id: _, revision, ...changes } = JSON.parse(body) as CarOrderForm
    posts.push({ key, body: changes })
    if (!answers.has(key)) {
      if (revision !== stored.revision) return reply({ reason: 'edited' }, -1)
      const { products, staffs: __, images: ___, field: ____, ...fields } = changes
      Object.assign(stored, fields, { revision: revision! + 1 }, products && { products: [] })
      answers.set(key, { id: 1, revision: revision! + 1 })
    }
    if (lost-- > 0) throw new Error('lost')
    return reply(answers.get(key))
  })
})

function phone() {
  const draft = reactive(newOrder('', ''))
  let order!: ReturnType<typeof useSavedOrder>
  show({ setup: () => ((order = useSavedOrder(1, draft)), () => null) })
  order.mergeLatest(structuredClone(stored) as CarOrder)
  return { draft, ...order }
}

test('units of one item make a line, and only what was changed is sent, one save after the other', async () => {
  const { draft, save } = phone()
  expect(draft.list).toMatchObject([{ number: 2, product: { id: 1, staff: [{ id: 5 }] } }, { number: 1 }])
  expect(draft.tableData).toEqual([{ name: '', price: '60.00' }])
  expect(await save()).toBe(true)
  expect(posts).toEqual([])

  draft.info.mileage = '8000'
  const first = save()
  await Promise.resolve()
  draft.info.remark = '异'
  draft.list[0]!.number = 1
  expect(await Promise.all([first, save()])).toEqual([true, true])
  const products = [{ id: 1, number: 1, staffs: [{ id: 5, is_zd: 0 }] }, { id: 2, number: 1, staffs: [] }] // oxfmt-ignore
  expect(posts.map(({ body }) => body)).toEqual([{ mileage: '8000' }, { remark: '异', products: JSON.stringify(products) }])
  expect(draft.info.remark).toBe('异')
})

test('what somebody else has changed is taken over once the user agrees, and what was typed here is saved on top', async () => {
  const { draft, save } = phone()
  Object.assign(stored, { revision: 4, products: [unit(3)], remark: '车间' })
  Object.assign(draft.info, { mileage: '8000', remark: '前台' })
  asked.mockResolvedValueOnce(false)
  expect(await save()).toBe(false)
  expect(draft.list).toHaveLength(2)
  expect(await save()).toBe(true)
  expect(draft.list).toMatchObject([{ product: { id: 3 } }])
  expect(stored).toMatchObject({ mileage: '8000', remark: '车间', products: [{ product: { id: 3 } }] })
})

test('an item that is added while somebody else hands the car over stays, and goes with it', async () => {
  const { draft, save } = phone()
  const [from, to] = [5, 6].map(id => ({ id, name: '', job_id: 1, money: '' }))
  draft.info.staffList = [from!]
  draft.list.push({ number: 1, product: { ...draft.list[1]!.product, id: 3, staff: [from!] } })
  Object.assign(stored, { revision: 2, products: [unit(2, 6)], staffs: [{ staff: to, is_zd: 0 }] })
  expect(await save()).toBe(true)
  expect(JSON.parse(posts.at(-1)!.body.products!)).toMatchObject([2, 3].map(id => ({ id, staffs: [{ id: 6 }] })))
})

test('a save whose reply was lost is no edit of somebody else', async () => {
  vi.useFakeTimers()
  const { draft, save } = phone()
  lost = 2
  draft.info.mileage = '8000'
  const saved = save()
  await vi.advanceTimersByTimeAsync(2500)
  expect(await saved).toBe(true)
  expect(new Set(posts.map(({ key }) => key)).size).toBe(1)
  draft.info.mileage = '8100'
  expect(await save()).toBe(true)
  expect(asked).not.toHaveBeenCalled()
  vi.useRealTimers()
})
