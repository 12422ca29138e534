// The price of a bill as tables that a shop owner could check.
import type { CardKind, CouponType, ProductKind } from '@velmora/contract/codes'
import { expect, test } from 'vitest'
import type { Bill, Item, Line, MemberCoupon, Quote } from '../types'
import type { Facts, Card, Grade, Member, OwnPrice } from './facts'
import { priceBill } from './price'

// Services S and T; goods G, H, V (members pay 130.00) and P. H+ is H with a label of 2.00.
const items = ['S 2 100.00', 'T 2 80.00', 'G 1 150.00', 'H 1 25.00', 'V 1 150.00 130.00', 'P 1 0.35'].map((text, id): Item => {
  const [name, type, price, vip_price = null] = text.split(' ')
  return { id, name: name!, type: Number(type) as ProductKind, attr_name: '', image: '', price: price!, vip_price, cost: '0.00' }
})
const idOf = (name: string) => items.findIndex(item => item.name === name[0])

// X has no grade. Y's takes 10 % off goods, 15 % off services and 5 % off typed amounts; Z's is the same, but only where cards pay.
// W's has S at 60.00 and T at half its price besides.
const grade: Grade = { goods_radio: 90, service_radio: 85, zd_radio: 95, zk_switch: 0, items: new Map() }
const rate = (radio: number): OwnPrice => ({ type: 0, radio, price: null })
const price = (price: string): OwnPrice => ({ type: 1, radio: null, price })
const grades = {
  X: undefined,
  Y: grade,
  Z: { ...grade, zk_switch: 1 },
  W: {
    ...grade,
    items: new Map([
      [idOf('S'), price('60.00')],
      [idOf('T'), rate(50)],
    ]),
  },
}

/** "2 S", "H+", "G@120" (the price was typed), "G~120" (the phone does not say), "200.00" (an amount was typed), "8@8" (add-on services). */
function lineOf(text: string): Line {
  const [, number = '1', name, mark, price] = /^(?:([\d.]+) )?([A-Z]\+?|[\d.]+)(?:([@~])(.+))?$/.exec(text)!
  const amount = /\d/.test(name!)
  const typed = mark === '~' ? undefined : mark === '@'
  return {
    product_id: amount ? undefined : idOf(name!),
    number,
    addons: name!.endsWith('+') ? [1] : [],
    price: amount ? name : price,
    typed,
    staffs: [],
  }
}

const named = (name?: string) => (name ? [{ id: idOf(name), name }] : [])

/** What a bill comes with, told as "Y, offer 150-20, gift H, balance 100". */
function circumstances(text: string) {
  const bill: Bill = {
    from: 'walkin',
    lines: [],
    card: 'none',
    gift: 'best',
    special: 'best',
    coupon: 'best',
    full_minus: 'best',
    reward: true,
    discount: '0',
  }
  const member: Member = { money_reward: '0', cards: [], coupons: [] }
  const facts: Facts = {
    items: new Map(items.map(item => [item.id, item])),
    labels: new Map([[1, { id: 1, name: '', price: '2.00' }]]),
    offers: [],
    coupon_scope: true,
  }

  const coupon = (type: CouponType, given: Partial<MemberCoupon>) =>
    member.coupons.push({
      id: member.coupons.length + 1,
      type,
      coupon_id: 0,
      name: '',
      full: '0',
      reduce: '0',
      discount: 100,
      bargain_price: '0',
      validity: 30,
      products: [],
      start_time: new Date(),
      expire_time: new Date(),
      ...given,
    })
  const card = (card_type: CardKind, given: Partial<Card>) =>
    member.cards.push({
      id: member.cards.length + 1,
      card_type,
      end_time: null,
      use_money: '0',
      discount: 100,
      prices: new Map(),
      surplus_number: 0,
      items: [],
      ...given,
    })
  const counts = (type: CardKind, number: string, names: string) =>
    card(type, {
      surplus_number: Number(number),
      items: [...names].map(name => ({ product_id: idOf(name), number: Number(number), number_type: 1 })),
    })

  const meanings: [RegExp, (...words: string[]) => unknown][] = [
    [/^([WXYZ])$/, name => Object.assign((facts.member = member), { grade: grades[name as 'X'] })],
    [/^(room|car|laundry|stored|batch)$/, from => Object.assign(bill, { from, card: from === 'stored' ? 'balance' : 'auto' })],
    [
      /^offer (\d+)-(\d+)$/,
      (full, minus) => facts.offers.push({ id: facts.offers.length + 1, full: full!, minus: minus!, start_time: null, end_time: null }),
    ],
    [/^gift (\w)$/, name => coupon(2, { products: named(name) })],
    [/^(\w) for ([\d.]+)$/, (name, bargain_price) => coupon(4, { products: named(name), bargain_price })],
    [/^(\d+)% coupon(?: for (\w))?$/, (discount, name) => coupon(3, { discount: Number(discount), products: named(name) })],
    [/^coupon (\d+)-(\d+)$/, (full, reduce) => coupon(1, { full, reduce })],
    [/^reward ([\d.]+)$/, money => (member.money_reward = money!)],
    [/^balance ([\d.]+)$/, use_money => card(2, { use_money })],
    [/^(\d+)% card ([\d.]+)$/, (discount, use_money) => card(4, { discount: Number(discount), use_money })],
    [/^(\d+) counts (\w+)$/, (number, names) => counts(1, number!, names!)],
    [/^(\d+) counts this month (\w+)$/, (number, names) => counts(3, number!, names!)],
    [/^(\d+) counts of any (\w+)$/, (number, names) => counts(7, number!, names!)],
    [/^([\d.]+) off$/, discount => (bill.discount = discount!)],
    [/^pays with card (\d)$/, id => (bill.card = Number(id))],
    [
      /^no (card|offer|coupon|reward|gift)$/,
      what => Object.assign(bill, { [what === 'offer' ? 'full_minus' : what!]: what === 'reward' ? false : 'none' }),
    ],
    [/^on the calculator$/, () => (bill.guest = true)],
    [/^coupons only for cash$/, () => (facts.coupon_scope = false)],
  ]
  for (const part of text.split(', ')) {
    const [meaning, apply] = meanings.find(([form]) => form.test(part)) ?? []
    if (!meaning) throw new Error(`What is "${part}"?`)
    apply!(...meaning.exec(part)!.slice(1))
  }
  return { bill, facts }
}

function quote(bought: string, with_: string): Quote {
  const { bill, facts } = circumstances(with_)
  return priceBill({ ...bill, lines: bought.split(', ').map(lineOf) }, facts)
}

// oxfmt-ignore
test.each([
  // bought             by whom, and with what                                                      list    grade   stored  rest    due
  ['4 H+',              'offer 100-10, 8 off',                                                      108,    108,    0,      108,    90],
  ['2 S',               'Y, offer 150-20',                                                          200,    170,    0,      170,    150],
  ['3 S',               'Y, offer 150-20',                                                          300,    255,    0,      255,    235],
  ['3 S',               'Y, offer 150-20, no offer',                                                300,    255,    0,      255,    255],
  ['200.00',            'Y, offer 150-20',                                                          200,    190,    0,      190,    170],
  ['200.00',            'Y, offer 150-20, on the calculator',                                       200,    200,    0,      200,    180],
  ['S, G, 2 H',         'X, reward 15, gift H, G for 120, 90% coupon, offer 230-20, 5.50 off',      300,    300,    0,      245,    180],

  // What a unit costs
  ['3 P',               'Y',                                                                        1.05,   0.96,   0,      0.96,   0.96],
  ['2.5 P',             'X',                                                                        0.88,   0.88,   0,      0.88,   0.88],
  ['S~85, S~100, S~90', 'Y',                                                                        300,    260,    0,      260,    260],
  ['V',                 '8 off',                                                                    150,    150,    0,      150,    142],
  ['V',                 'X',                                                                        150,    130,    0,      130,    130],
  ['V',                 'Y',                                                                        150,    130,    0,      130,    130],
  ['V+',                'X',                                                                        152,    132,    0,      132,    132],
  ['S, T, G, H+',       'W',                                                                        357,    259.3,  0,      259.3,  259.3],
  ['S@90, G',           'Y',                                                                        250,    225,    0,      225,    225],
  ['S, 200.00',         'Z',                                                                        300,    300,    0,      300,    300],
  ['S, 200.00',         'Z, stored, balance 300',                                                   300,    275,    275,    0,      0],

  // Stored value pays first; the rest is what offers look at
  ['G',                 'X, stored, balance 100, offer 50-20, offer 100-50',                        150,    150,    100,    50,     30],
  ['S',                 'Y, stored, balance 500, offer 50-20',                                      100,    85,     85,     0,      0],
  ['T',                 'X, stored, balance 50',                                                    80,     80,     50,     30,     30],
  ['S, V',              'Y, stored, 80% card 150, balance 900, pays with card 1',                   250,    200,    150,    50,     50],
  ['S@90',              'Y, stored, 80% card 150, pays with card 1',                                100,    90,     90,     0,      0],

  // Coupons and offers
  ['3 H',               'X, gift H, gift S',                                                        75,     75,     0,      50,     50],
  ['3 H',               'X, gift H, gift H',                                                        75,     75,     0,      25,     25],
  ['H, H+',             'X, gift H, H for 9.90',                                                    52,     52,     0,      9.9,    9.9],
  ['H',                 'X, gift H, H for 9.90',                                                    25,     25,     0,      0,      0],
  ['H',                 'X, H for 30',                                                              25,     25,     0,      25,     25],
  ['H',                 'X, gift H, no gift',                                                       25,     25,     0,      25,     25],
  ['S',                 'X, coupon 100-20, 85% coupon, offer 100-10, offer 90-5',                   100,    100,    0,      100,    70],
  ['S',                 'X, coupon 101-20, 85% coupon, offer 100-10, offer 101-50',                 100,    100,    0,      100,    75],
  ['S, G',              'X, 80% coupon for G',                                                      250,    250,    0,      250,    220],
  ['S, G',              'X, 80% coupon for G, no coupon',                                           250,    250,    0,      250,    250],
  ['S, G',              'X, stored, balance 200, 80% coupon for G',                                 250,    250,    200,    50,     40],
  ['S',                 'X, stored, balance 20, 50% coupon, coupons only for cash, offer 50-5',     100,    100,    20,     80,     75],
  ['S',                 'X, 50% coupon, coupons only for cash',                                     100,    100,    0,      100,    50],

  // Nothing takes off more than is left
  ['H',                 'X, coupon 20-30, offer 10-10, reward 40, 5 off',                           25,     25,     0,      25,     0],
  ['S',                 'X, reward 40, 100 off',                                                    100,    100,    0,      100,    0],
  ['S',                 'X, reward 40, no reward',                                                  100,    100,    0,      100,    100],
])('%s for %s', (bought, given, list, level, used, rest, due) => {
  const quoted = quote(bought, given)
  expect([quoted.list, quoted.level, quoted.used, quoted.rest, quoted.due].map(Number)).toEqual([list, level, used, rest, due])
})

test('the card that ends first pays', () => {
  const { bill, facts } = circumstances('X, batch, 5 counts this month S, 5 counts this month S')
  for (const [place, end] of ['2040-02-01', '2040-01-01'].entries()) facts.member!.cards[place]!.end_time = new Date(end)
  expect(priceBill({ ...bill, lines: [lineOf('S')] }, facts).lines[0]!.use_card!.id).toBe(2)
})

test('reward money pays no more than is left after the offer', () =>
  expect(quote('S', 'X, offer 50-20, reward 200')).toMatchObject({ reward: '80.00', due: '0.00' }))

// oxfmt-ignore
test.each([
  // bought             by whom, and with what                              each unit, and the card that pays it              due
  ['2 T, H',            'X, room, 1 counts T, 5 off',                       'T 80.00 card 1, T 80.00, H 25.00',               '100.00'],
  ['S',                 'X, car, 80% card 500',                             'S 80.00 card 1',                                 '0.00'],
  ['S@90',              'X, car, 80% card 500',                             'S 90.00 card 1',                                 '0.00'],
  ['S',                 'X, car, 80% card 500, no card',                    'S 100.00',                                       '100.00'],
  ['2 S',               'Y, room, 80% card 100, 70% card 100, balance 90',  'S 70.00 card 2, S 80.00 card 1',                 '0.00'],
  ['3 S',               'Y, room, 80% card 100, balance 100',               'S 80.00 card 1, S 85.00 card 2, S 85.00',        '85.00'],
  ['H, S',              'Y, room, balance 90, 90% coupon',                  'H 22.50 card 1, S 85.00',                        '76.50'],
  ['2 H, S',            'X, room, gift H, S for 9.90, balance 10',          'H 0.00, H 25.00, S 9.90 card 1',                 '25.00'],
  ['S',                 'X, room, S for 95, 80% card 500',                  'S 80.00 card 1',                                 '0.00'],
  ['S',                 'X, room, S for 75, 80% card 500',                  'S 75.00 card 1',                                 '0.00'],
  ['4 T',               'X, batch, 9 counts of any ST, 1 counts T, 2 counts this month T', '2 T 80.00 card 3, T 80.00 card 2, T 80.00 card 1', '0.00'],
  ['S, 2 T',            'X, room, 2 counts of any ST',                      'S 100.00 card 1, T 80.00 card 1, T 80.00',       '80.00'],
  ['T@0, T',            'X, laundry, 5 counts T',                           'T 0.00, T 80.00 card 1',                         '0.00'],
  ['T',                 'X, batch, balance 500',                            'T 80.00',                                        '80.00'],
  ['H@20, H@20, G@60, 8@8', 'laundry, offer 50-10',                         'H 20.00, H 20.00, G 60.00, 8.00',                '108.00'],
  ['S, 8@8',            'Y, laundry, 80% card 500, balance 10',             'S 80.00 card 1, 8.00 card 2',                    '0.00'],
  ['300.00',            'Y, car, 50% card 200',                             '150.00 card 1',                                  '0.00'],
])('%s for %s: %s', (bought, given, units, due) => {
  const quoted = quote(bought, given)
  const summary = quoted.lines.map(line => [line.number === '1' ? '' : line.number, line.item?.name, line.price, line.use_card && `card ${line.use_card.id}`].filter(Boolean).join(' '))
  expect([summary.join(', '), quoted.due]).toEqual([units, due])
})
