import type { MemberCard } from '@velmora/contract/members/cards'
import { expect, test } from 'vitest'
import { cardContents, cardSummary } from '@/members/cards/summary'
import { lastingCards, nextStep, refusalOf, usableCards, type CardsReply } from './usable'

const card = (card_type: number, overrides: Partial<MemberCard> = {}) =>
  ({
    id: card_type,
    card_id: card_type,
    card_type,
    surplus_number: 3,
    use_money: '80.00',
    is_expire: 0,
    suspend_time: 0,
    card: { name: '折扣卡' },
    products: [],
    ...overrides,
  }) as MemberCard
const item = (name: string, number: number, number_type = 1) =>
  ({ product: { name }, number, number_type }) as MemberCard['products'][number]

const rich = { total: '500.00', money: '120.00', is_expire: 0, expire_text: '永久' }
const poor = { total: '0.00', money: '0.00', is_expire: 0, expire_text: '永久' }
const owing = { ...poor, money: '-30.00' }
const reply = (list: MemberCard[], user: object) => ({ list, user, total: list.length }) as CardsReply

test.each<[string, MemberCard[], object, string, string]>([
  // who                       holds                                   has   shows                      pays by
  ['without a card', [], poor, '未办卡', '该会员暂无可用会员卡'],
  ['with counts of no use', [card(1, { card_id: 2 })], poor, '未办卡', '该会员暂无可用会员卡'],
  ['with a balance', [card(2)], rich, '储值卡：120.00\n剩余时间：永久', 'Stored'],
  ['whose balance has ended', [card(2)], { ...rich, is_expire: 1 }, '储值卡：120.00', '该会员暂无可用会员卡'],
  ['with a balance, its card thrown away', [], rich, '120.00', '该会员暂无可用会员卡'],
  ['whose balance was taken back, and who has counts', [card(2), card(7)], poor, '次卡：任选项目3次', 'two'],
  ['who owes from a balance that he never had', [card(4)], owing, '2张', 'Stored'],
  ['with counts', [card(1, { products: [item('理发', 2), item('洗头', 0)] })], poor, '次卡：理发2次、洗头0次', 'two'],
  ['with counts and a balance', [card(1), card(2)], rich, '2张', 'Selcet'],
  ['with a discount card, a balance and its card', [card(4), card(2)], rich, '2张', 'Selcet'],
  ['with a used-up discount card', [card(4, { use_money: '0.00' })], poor, '折扣卡 余额：0.00', '该会员暂无可用会员卡'],
  ['with a duration card', [card(3, { products: [item('理发', 99, 2), item('洗头', 4)] })], poor, '理发无限次数、洗头4次', 'two'],
  ['whose duration card is paused and over', [card(3, { is_expire: 1, suspend_time: 5 })], poor, '', '该会员会员卡已到期'],
  ['who has renewed his duration card', [card(3, { is_expire: 1 }), card(3)], poor, '2张', 'two'],
  ['whose duration cards are all over', [card(3, { is_expire: 1 }), card(3, { is_expire: 1 })], poor, '2张', 'Selcet'],
  ['whose duration card is paused', [card(3, { suspend_time: 5 })], poor, '', '该会员会员卡已暂停计时'],
  ['with any-item counts', [card(7)], poor, '次卡：任选项目3次', 'two'],
  ['with a grade', [card(6)], poor, '折扣卡', '该会员暂无可用会员卡'],
])('a member %s', (_, list, user, summary, way) => {
  const step = nextStep(usableCards(reply(list, user)), 7, '浙A12345')
  expect(cardSummary(reply(list, user))).toBe(summary)
  expect(step.refusal ?? ('path' in step && step.path.match(/(Stored|two|Selcet)$/)?.[0])).toBe(way)
})

test('several cards are counted, and what can be used on them is named', () => {
  const counts = card(1, { card_id: 1, products: [item('理发', 2)] })
  expect(cardContents(reply([card(2), counts, card(4), card(7, { surplus_number: 0 })], rich))).toBe('余额120.00，理发2次，折扣卡80.00')
  expect(cardContents(reply([counts], poor))).toBe('')
  expect(cardContents(reply([card(4)], owing))).toBe('余额-30.00，折扣卡80.00')
  // Where nothing is left, it says why.
  expect(cardContents(reply([card(3, { is_expire: 1 }), card(3, { is_expire: 1 }), card(7, { surplus_number: 0 })], poor))).toBe(
    '已过期、已用尽',
  )
  expect(cardContents(reply([card(6), card(7, { surplus_number: 0 })], poor))).toBe('')
  expect(cardContents(reply([card(2)], { ...rich, is_expire: 1 }))).toBe('已过期')
  expect(cardContents(reply([card(1, { card_id: 1, surplus_number: 0 })], poor))).toBe('已用尽')
})

test.each<[string, MemberCard[], object, string]>([
  // after a sale to a member   holds                 has   he goes on to
  ['without a usable card', [], poor, 'Selcet'],
  ['with several', [card(1), card(6)], poor, 'Selcet'],
  ['with a balance', [card(2)], rich, 'Stored'],
  ['with counts', [card(1)], poor, 'two'],
  ['with a grade', [card(6)], poor, '该会员为权益卡，请在非扣卡模块消费'],
])('after a sale, a member %s', (_, list, user, way) => {
  const step = nextStep(usableCards(reply(list, user), true), 7, '', true)
  expect(step.refusal ?? ('path' in step && step.path.match(/(Stored|two|Selcet)$/)?.[0])).toBe(way)
})

test.each<[string, MemberCard, string | undefined]>([
  ['with counts left', card(1), undefined],
  ['without', card(5, { surplus_number: 0 }), '卡项项目已用尽'],
  ['with a discount, but no money', card(4, { use_money: '0.00' }), '卡项余额已用尽'],
  ['that ends in two minutes', card(3, { end_time: Date.now() / 1000 + 120 }), undefined],
  ['that ends in half a minute', card(3, { end_time: Date.now() / 1000 + 30 }), '卡项时间已过期'],
  ['that is over and paused', card(3, { end_time: 5, suspend_time: 3 }), '卡项已暂停计时'],
])('a card %s is chosen', (_, card, refusal) => expect(refusalOf(card, 60)).toBe(refusal))

const inSeconds = (left: number) => Math.floor(Date.now() / 1000) + left
test.each<[string, MemberCard[], object, string]>([
  // one of a class                holds                                          has                                        he goes on to
  ['with any-item counts only', [card(7)], poor, 'Selcet'],
  ['with any-item and other counts', [card(7), card(1)], poor, 'two'],
  ['with a balance', [card(2)], { ...rich, valid_date: '' }, 'Stored'],
  ['whose balance ends in two minutes', [card(2)], { ...rich, valid_date: inSeconds(120) }, 'Selcet'],
  ['whose duration card ends in two minutes', [card(3, { end_time: inSeconds(120) })], poor, '该会员会员卡已到期'],
  ['whose duration card ends in an hour', [card(3, { end_time: inSeconds(3600) })], poor, 'two'],
])('one of a class %s', (_, list, user, way) => {
  const step = nextStep(lastingCards(reply(list, user)), 7, '', true)
  expect(step.refusal ?? ('path' in step && step.path.match(/(Stored|two|Selcet)$/)?.[0])).toBe(way)
})
