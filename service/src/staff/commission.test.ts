import type { CommissionScene, LadderKind } from '@velmora/contract/codes'
import type { Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { countCard } from '../built-in'
import { card_types } from '../cards/schema'
import { product } from '../items/schema'
import { moveMember, sharedCard } from '../members/ledger'
import { unlimited, users_card } from '../members/schema'
import { store } from '../platform/schema'
import { records } from '../sales/schema'
import { exampleShop } from '../sales/testing'
import { reckonCommissions, type Work } from './commission'
import { commission, commission_rule, commission_rule_job, job, ladder, staff } from './schema'
import { saveCommissionSettings, type CommissionSettings } from './settings'

const { shop, db, S, T, H, A, B, member, reward } = await exampleShop()
const store_id = shop.store

const saveSettings = (changes: Partial<CommissionSettings>) => shop.inside(shop => saveCommissionSettings(shop, changes))
const servedBy = (...ids: Id[]) => ids.map(staff_id => ({ staff_id, is_zd: 0 as const, self: 0 as const }))
const earned = async (...work: Partial<Work>[]) => {
  const all = work.map((one): Work => ({
    kind: 'service',
    id: S,
    list: '100.00',
    price: '85.00',
    number: '1',
    staffs: servedBy(A),
    ...one,
  }))
  return (await shop.inside(shop => reckonCommissions(shop, all))).map(staffs => staffs.map(({ money }) => money).join(' ')).join(', ')
}

test('goods, services, cards and amounts have rules of their own, by list prices or by what is collected', async () => {
  const [card] = await db.insert(card_types).values({ store_id, type: 1, name: '十次卡' }).returning()
  await reward(3, card!.id)
  const all: Partial<Work>[] = [
    {},
    { kind: 'goods', id: H, number: '2', staffs: servedBy(A, B) },
    { kind: 'cardSold', id: card!.id },
    { kind: 'valueSold', id: undefined },
    { kind: 'typedAmount', id: undefined },
    { kind: 'cardSold', id: 1 },
  ]
  expect(await earned(...all)).toBe('10.00, 20.00 10.00, 10.00, 10.00, 10.00, 0.00')
  await saveSettings({ royalty_method: 2 })
  expect(await earned(...all)).toBe('8.50, 17.00 8.50, 8.50, 8.50, 8.50, 0.00')
})

test('what a card pays can count for what the customer paid for it', async () => {
  const X = await member('X')
  const movement = { users_id: X, type_name: '办卡' }
  const [counts, balance] = await shop.inside(async shop => {
    const card = await sharedCard(shop, X, countCard)
    await moveMember(shop, { ...movement, field: 'number', card, item: T, value: 1, paid: '50.00' })
    await moveMember(shop, { ...movement, field: 'number', card, item: T, value: 2, paid: '60.00' })
    await moveMember(shop, { ...movement, field: 'number', card, item: S, value: unlimited, paid: '900.00' })
    await moveMember(shop, { ...movement, field: 'money', value: 120, paid: '100.00' })
    await moveMember(shop, { ...movement, field: 'money', value: 50, paid: '299.00' })
    return [card, await sharedCard(shop, X, 2)]
  })
  const used = { id: T, list: '80.00', price: '80.00', card: counts }
  const all: Partial<Work>[] = [
    used,
    { ...used, number: '2' },
    { card: counts },
    { price: '100.00', card: balance },
    { price: '100.00', card: balance },
  ]
  expect(await earned(...all)).toBe('8.00, 16.00, 10.00, 10.00, 10.00')
  await saveSettings({ royalty_method_cck: 1 })
  // 50.00; two for 30.00 each; without limit; 100.00 for 83.33; the last 20.00 for 16.67, 50.00 that came with a grade, and 30.00 in cash
  expect(await earned(...all)).toBe('5.00, 6.00, 10.00, 8.33, 9.67')
  await saveSettings({ royalty_method_cck: 0 })
})

test('serving a box set earns what its card says', async () => {
  const [person] = await db.select().from(staff).where(eq(staff.id, A))
  const card = { job_set: [{ job_id: person!.job_id!, money: '20.00', zd_money: '5.00' }], compute_mode: 2 }
  const [held] = await db
    .insert(users_card)
    .values({ store_id, users_id: await member('X'), card_id: 1, card_type: 5, card })
    .returning()
  await saveSettings({ zd_commission_switch: 1 })
  const asked = servedBy(A, B).map(person => ({ ...person, is_zd: 1 as const, self: 1 as const }))
  expect(await earned({ kind: 'boxSetService', number: '2', card: held!.id, staffs: asked })).toBe('30.00 0.00')
  await saveSettings({ zd_commission_switch: 0 })
})

test("a month's achievement so far raises the commission, stage by stage", async () => {
  const stage = (type: LadderKind, start: string, end: string, radio: string, ladder_type: 1 | 2 = 2) => ({
    store_id,
    ladder_type,
    type,
    start,
    end,
    radio,
  })
  await db
    .insert(ladder)
    .values([stage(3, '0', '500', '1'), stage(3, '500', '900', '2'), stage(4, '0', '500', '3'), stage(1, '0', '9999', '50')])
  const achieve = async (scene: CommissionScene, achievement: string, created_at: string, refund = 0) => {
    const [record] = await db.insert(records).values({ store_id, type: 5, refund }).returning()
    await db
      .insert(commission)
      .values({ store_id, record_id: record!.id, staff_id: A, scene, achievement_type: 2, achievement, created_at: new Date(created_at) })
  }
  shop.setTime('2030-05-20T12:00:00+08:00')
  await achieve(6, '400', '2030-05-01T00:00:00+08:00')
  await achieve(2, '100', '2030-05-02T00:00:00+08:00')
  await achieve(6, '800', '2030-04-30T23:59:59+08:00')
  await achieve(6, '800', '2030-05-03T00:00:00+08:00', 1)
  await achieve(5, '500', '2030-05-03T00:00:00+08:00')
  const two: Partial<Work>[] = [{ price: '100.00' }, { kind: 'goods', id: H, price: '100.00' }]
  expect(await earned(...two)).toBe('12.00, 10.00')
  await db.delete(ladder)
  await db.insert(ladder).values([stage(1, '0', '1000', '5', 1), stage(1, '1000', '2000', '6', 1)])
  expect(await earned(...two)).toBe('16.00, 16.00')
})

test("a shop's own rule holds over one of its chain", async () => {
  const branch = await shop.branch()
  const [person] = await db.select().from(staff).where(eq(staff.id, A))
  const [service] = await db.insert(product).values({ store_id, uuid: 'U', type: 2, name: 'U', price: '100' }).returning()
  const rule = async (store_id: Id, radio: string) => {
    const [made] = await db.insert(commission_rule).values({ store_id, type_data: 2, target_id: service!.id }).returning()
    await db.insert(commission_rule_job).values({ rule_id: made!.id, job_id: person!.job_id!, radio })
  }
  const late = { id: service!.id, price: '100.00' }
  await db.delete(ladder)
  // The chain's is the older one.
  await rule(branch.store, '90')
  expect(await earned(late)).toBe('90.00')
  await rule(store_id, '10')
  expect(await earned(late)).toBe('10.00')
})

test('positions of one name are one to the rules, whether a store has stopped or begun to share them', async () => {
  const branch = await shop.branch()
  const [{ job: position }] = await db.select({ job }).from(staff).innerJoin(job, eq(job.id, staff.job_id)).where(eq(staff.id, A))
  const [person] = await db.insert(staff).values({ store_id: branch.store, name: 'N', job_id: position.id }).returning()
  const [service] = await db.insert(product).values({ store_id, uuid: 'N', type: 2, name: 'N', price: '100' }).returning()
  const rule = async (store_id: Id, job_id: Id, radio: string) => {
    const [made] = await db.insert(commission_rule).values({ store_id, type_data: 2, target_id: service!.id }).returning()
    await db.insert(commission_rule_job).values({ rule_id: made!.id, job_id, radio })
  }
  const share = (commission_switch: 0 | 1) => db.update(store).set({ commission_switch }).where(eq(store.id, branch.store))
  const work: Work = { kind: 'service', id: service!.id, list: '100.00', price: '100.00', number: '1', staffs: servedBy(person!.id) }
  const money = async () => (await shop.inside(shop => reckonCommissions({ ...shop, store: branch.store }, [work])))[0]![0]!.money

  await share(0)
  const [own] = await db.insert(job).values({ store_id: branch.store, name: position.name }).returning()
  await rule(branch.store, own!.id, '40')
  expect(await money()).toBe('40.00')

  await db.update(staff).set({ job_id: own!.id }).where(eq(staff.id, person!.id))
  await db.delete(commission_rule).where(eq(commission_rule.store_id, branch.store))
  await rule(store_id, position.id, '30')
  await share(1)
  expect(await money()).toBe('30.00')
})
