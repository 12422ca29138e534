import { expect, test } from 'vitest'
import { exampleOf, jobRows } from './jobRules'
import { readLadders, sentLadders, stageNumber, type Ladders } from './ladders'

// oxfmt-ignore
test.each([
  [3, 1, true,  '不以员工多少而分摊（卡项金额×员工提成比例），则技师提成1000元，助理提成500元，提成共计1500元。'],
  [1, 2, true,  '以员工多少而分摊为多份（商品价格 ÷ 员工人数 × 员工提成比例），则技师提成10元，助理提成5元，提成共计15元。'],
  [2, 1, false, '不以员工多少而分摊 则技师提成50元，助理提成20元，提成共计70元。'],
  [2, 2, false, '以员工多少而分摊为多份（提成金额 ÷ 员工人数 ），则技师提成25元，助理提成10元，提成共计35元。'],
  [6, 2, true,  '以员工多少而分摊为多份（充值金额 ÷ 员工人数 × 员工提成比例），则技师提成500元，助理提成250元，提成共计750元。'],
] as const)('the example of rule %i, shared %i, by ratio %s', (scope, sharing, ratio, text) =>
  expect(exampleOf({ scope, sharing, ratio })[2]).toBe(text),
)

test('a position shows its saved rule, a new one a blank', () => {
  const jobs = [
    { id: 1, name: '技师', person_num: 2 },
    { id: 2, name: '助理', person_num: 0 },
  ]
  const saved = { ...jobRows(jobs, [])[0]!, job_id: '1' as never, type: 2 as const, money: '50', name: '旧名' }
  expect(jobRows(jobs, [saved])).toMatchObject([
    { job_id: 1, name: '技师', type: 2, money: '50' },
    { job_id: 2, type: 1, radio: '', fkk_self_type: 1, fkk_self_money: '' },
  ])
})

test('stages have Chinese numbers', () => {
  const numbers = { 1: '一', 10: '一十', 11: '一十一', 20: '二十', 21: '二十一', 100: '一百', 101: '一百零一', 110: '一百一十' }
  for (const [number, text] of Object.entries(numbers)) expect(stageNumber(Number(number))).toBe(text)
})

test('each stage goes to its own ladder, and a ladder without stages gets a blank one', () => {
  const stage = (type: 1 | 3, start: string, end: string, radio = '') => ({ type, start, end, radio })
  const ladders = readLadders([stage(3, '0', '1000', '5'), stage(3, '1000', '3000'), stage(1, '0', '500')])
  expect(ladders[3]).toEqual([
    { start: '0', end: '1000', radio: '5' },
    { start: '1000', end: '3000', radio: '' },
  ])
  expect([ladders[1].length, ladders[2]]).toEqual([1, [{ start: '', end: '', radio: '' }]])
})

test('empty stages are dropped; one that lacks its start or end stops the save, on the ladders that count', () => {
  const blank = { start: '', end: '', radio: '' }
  const ladders: Ladders = {
    1: [{ start: '0', end: '1000', radio: '' }, blank],
    2: [blank],
    3: [blank],
    4: [blank],
    5: [blank, { ...blank, end: '9' }],
  }
  expect(sentLadders(ladders, 1)).toMatchObject({ 1: [{ start: '0', end: '1000', radio: '0' }], 2: [], 5: [{ end: '9' }] })
  expect(sentLadders(ladders, 2)).toBe('阶段一请填写完整')
  ladders[1][1] = { start: '1000', end: '', radio: '8' }
  expect(sentLadders(ladders, 1)).toBe('阶段二请填写完整')
})
