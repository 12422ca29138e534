import { expect, test } from 'vitest'
import { archiveTitle, choiceLabel, pickerMode, saveLabel, wayAfterSaving, type ArchiveQuery } from './archive'

test.each<[ArchiveQuery, string, string, string, string]>([
  // opened with                         title           button           then            link
  [{}, '创建会员档案', '保存,并去充值', 'card sale', '续卡'],
  [{ addUser: 1, add: 1 }, '添加会员', '保存', 'details', ''],
  [{ addUser: 1 }, '添加会员', '保存,并去充值', 'list', ''],
  [{ id: 7, addUser: 2 }, '会员编辑', '保存', 'back', ''],
  [{ fastConsumption: 1 }, '创建会员档案', '保存并收银', 'hand back', ''],
  [{ cashier: 1 }, '添加会员', '保存并结账', 'cart', '选择会员'],
  [{ cashier: 1, addUser: 2 }, '添加会员', '保存并结账', 'back', ''],
  [{ pickupType: 1, searchName: '浙A12345' }, '创建会员档案', '保存并收银', 'walk-in', ''],
  [{ pickupType: 2 }, '创建会员档案', '保存并开单', 'car order', ''],
  [{ pickupType: 3 }, '创建会员档案', '保存并开单', 'car order', '选择会员或车辆'],
  [{ type: 2, addUser: 2 }, '新建散客', '保存,并去充值', 'back', ''],
])('%j', (query, title, button, way, link) => {
  expect([archiveTitle(query), saveLabel(query), wayAfterSaving(query), choiceLabel(query)]).toEqual([title, button, way, link])
})

test('the link leads to the picker of the same flow', () => {
  expect([{}, { cashier: 1 as const }, { pickupType: 3 as const }].map(pickerMode)).toEqual([998, 999, 777])
})
