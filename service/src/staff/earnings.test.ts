// Commissions as a table that a shop owner could check.
import { expect, test } from 'vitest'
import { Decimal } from '../platform/money'
import { earnings, type JobRewards, type Rule } from './earnings'
import type { CommissionSettings } from './settings'

const names = ['A', 'B', 'C']
const parts = ['', 'zd_', 'self_', 'fkk_', 'fkk_zd_', 'fkk_self_'] as const

/** A rule told as "A 10%, B 5, asked for +5, alone +3%, cash A 12%, shared, less 20%"; 5 is an amount, 5% a ratio. */
function ruleOf(text: string): Rule {
  const rewards = Object.fromEntries(
    parts.flatMap(part => [
      [`${part}type`, 2],
      [`${part}radio`, '0'],
      [`${part}money`, '0'],
    ]),
  ) as JobRewards
  const rule: Rule = { compute_mode: 1, deduct_data: 0, cost_ratio: null, jobs: new Map(names.map((_, id) => [id, { ...rewards }])) }
  for (const word of text.split(', ')) {
    const [, cash, who, sign, value, percent] = /^(cash )?([A-C]|asked for|alone|less)? ?(\+)?([\d.]+)?(%)?/.exec(word)!
    if (word === 'shared') rule.compute_mode = 2
    else if (who === 'less') Object.assign(rule, { deduct_data: 1, cost_ratio: percent ? value : null })
    else {
      const part = `${cash ? 'fkk_' : ''}${!sign ? '' : who === 'alone' ? 'self_' : 'zd_'}` as const
      for (const [id, job] of rule.jobs) {
        if (sign || id === names.indexOf(who!))
          Object.assign(job, { [`${part}type`]: percent ? 1 : 2, [`${part}${percent ? 'radio' : 'money'}`]: value })
      }
    }
  }
  return rule
}

const settings: CommissionSettings = {
  goods_number_switch: 0,
  royalty_method: 2,
  fkk_switch: 1,
  zd_commission_switch: 1,
  self_add_commission: 1,
  staff_switch: 0,
  royalty_method_cck: 0,
}
const off = { ...settings, fkk_switch: 0 as const, zd_commission_switch: 0 as const, self_add_commission: 0 as const }

/** "A" served; "A!" was asked for; "A1" worked alone; "A+5%" is in a stage that adds so much. */
const staffOf = (text: string) =>
  text.split(' ').map(word => ({
    staff_id: names.indexOf(word[0]!),
    job_id: names.indexOf(word[0]!),
    is_zd: word.includes('!') ? (1 as const) : (0 as const),
    self: word[1] === '1' ? (1 as const) : (0 as const),
    stage: /\+([\d.]+)%/.exec(word)?.[1] ?? '0',
  }))

// oxfmt-ignore
test.each([
  // what               paid by  served        the rule                                      each earns              and has achieved
  ['S 100',             'card',  'A B',        'A 10%, B 5%',                                'A 10.00, B 5.00',      '100.00, 100.00'],
  ['S 100',             'card',  'A B',        'A 10%, B 5%, shared',                        'A 5.00, B 2.50',       '50.00, 50.00'],
  ['S 25.01',           'card',  'A B C',      'A 10%, shared',                              'A 0.83, B 0.00, C 0.00', '8.34, 8.33, 8.34'],
  ['S 100',             'card',  'A! B',       'A 10%, B 5%, asked for +5',                  'A 15.00, B 5.00',      '100.00, 100.00'],
  ['S 100',             'card',  'A! B',       'A 10%, B 5%, asked for +5, shared',          'A 10.00, B 2.50',      '50.00, 50.00'],
  ['S 100',             'card',  'A1',         'A 20, alone +3%',                            'A 23.00',              '100.00'],
  ['3 H at 25',         'cash',  'A',          'A 4',                                        'A 0.00',               '75.00'],
  ['3 H at 25',         'cash',  'A!',         'A 4, cash A 10%, asked for +9, cash asked for +1', 'A 10.50',        '75.00'],
  ['3 H at 25',         'card',  'A!',         'A 4, cash A 10%, asked for +9, cash asked for +1', 'A 39.00',        '75.00'],
  ['G 150, cost 90',    'card',  'A B',        'A 10%, B 7, less cost',                      'A 6.00, B 7.00',       '150.00, 150.00'],
  ['G 150, cost 90',    'card',  'A B',        'A 10%, B 7, less 20%',                       'A 12.00, B 7.00',      '150.00, 150.00'],
  ['G 80, cost 90',     'card',  'A',          'A 10%, less cost',                           'A 0.00',               '80.00'],
  ['S 100',             'card',  'A+5% B',     'A 10%, B 5%, shared',                        'A 7.50, B 2.50',       '50.00, 50.00'],
  ['S 100',             'card',  'A C',        'A 10%',                                      'A 10.00, C 0.00',      '100.00, 100.00'],
  ['3 P at 0.35',       'card',  'A',          'A 10%',                                      'A 0.11',               '1.05'],
])('%s, %s, %s: %s', (what, paid, served, rule, earned, achieved) => {
  const [, number = '1', base, cost = '0'] = /^(?:(\d+) )?\w(?: at)? ([\d.]+)(?:, cost (\d+))?$/.exec(what)!
  const line = { base: new Decimal(base!), cost, number, cash: paid === 'cash', staffs: staffOf(served) }
  const result = earnings(line, ruleOf(rule), settings)
  expect(result.map(staff => `${names[staff.staff_id]} ${staff.money}`).join(', ')).toBe(earned)
  expect(result.map(staff => staff.achievement).join(', ')).toBe(achieved)
})

test('what is switched off adds nothing, and cash is rewarded like cards', () => {
  const line = { base: new Decimal(100), cost: '0', number: 1, cash: true, staffs: staffOf('A1!') }
  expect(earnings(line, ruleOf('A 10%, asked for +5, alone +5, cash A 50%'), off)[0]!.money).toBe('10.00')
  expect(earnings(line, undefined, off)[0]).toMatchObject({ money: '0.00', achievement: '100.00' })
})
