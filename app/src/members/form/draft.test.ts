import type { CustomField } from '@velmora/contract/members/fields'
import type { MemberRecord } from '@velmora/contract/members/profile'
import { expect, test } from 'vitest'
import { changesOf, draftOf, newMember, soughtMember, wrongPlate } from './draft'

const field = (value: string): CustomField[] => [{ id: 5, name: '肤质', type: 1, value }]

test('of a member who exists only what was typed is sent', () => {
  const user = {
    name: '王芳',
    mobile: '138****5678',
    parent: {},
    level: { name: '金卡' },
    level_id: 3,
    parent_id: null,
    car_number: '浙A12345',
    car_numbers: '浙A12345,浙B66666',
    insure_expire: 1709568000,
    insure_remind: 30,
    birthday_date: '1990-03-09',
  } as MemberRecord
  const before = draftOf(user)
  expect(before).toMatchObject({ insure_expire: '2024-03-05', car_numbers: ['浙B66666'], birthday: '1990-03-09', level_name: '金卡' })
  expect(changesOf(draftOf(user), field('干性'), { user: before, fields: field('干性') })).toEqual({})
  const now = { ...draftOf(user), remark: '怕冷', parent_id: 8, parent_name: '李娜', car_numbers: [] }
  expect(changesOf(now, field(''), { user: before, fields: field('干性') })).toEqual({
    remark: '怕冷',
    parent_id: 8,
    car_numbers: '',
    field: '[{"id":5,"value":""}]',
  })
})

test('of a new member everything is sent', () => {
  expect(changesOf(newMember({ name: '王芳' }), field('油性'))).toMatchObject({
    name: '王芳',
    mobile: '',
    password_open: 1,
    is_autograph: 1,
    insure_remind: 30,
    level_id: '',
    field: '[{"id":5,"value":"油性"}]',
  })
})

test.each([
  ['13800001234', { mobile: '13800001234' }],
  ['王小明', { name: '王小明' }],
  ['浙A12345', { car_number: '浙A12345' }],
])('a newcomer who was looked for as %s', (text, draft) => expect(soughtMember(text)).toEqual(draft))

test.each([
  ['', false],
  ['浙A12345', false],
  ['浙AD12345', false],
  ['浙A1234', true],
  ['浙AD123456', true],
])('plate %j is wrong: %s', (plate, wrong) => expect(wrongPlate(plate)).toBe(wrong))
