import { beforeEach, expect, test } from 'vitest'
import { openEntry } from '@/components/menus/menu'
import { screens, relaunch, topScreen } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { features, quickFunctions } from './menus'

const counts = { warning_count: 250, subscribe: 0, reward_count: 0, status1: 0 }
const names = (entries: { text: string }[]) => entries.map(({ text }) => text).join(' ')

beforeEach(() => {
  localStorage.clear()
  relaunch('/pages/tabbar/home/index')
})

test.each([
  [
    1,
    '办卡/充值 扣卡结账 零散收银 扫车牌',
    '会员管理 项目商品 预约管理 营销裂变 员工管理 微商城 维保开单 会员卡设置 连锁管理 系统设置 支出管理 视频教程',
  ],
  [
    14,
    '办卡/充值 扣卡结账 收衣 取衣',
    '会员管理 项目商品 预约管理 营销裂变 员工管理 微商城 会员卡设置 连锁管理 系统设置 支出管理 视频教程',
  ],
  [
    2,
    '办卡/充值 扣卡结账 零散收银 快速收银',
    '会员管理 项目商品 预约管理 营销裂变 员工管理 微商城 支出管理 房台消费 会员卡设置 连锁管理 系统设置 视频教程',
  ],
])('trade %d is offered its own functions, in its own order', (trade, quick, menu) => {
  expect([names(quickFunctions(trade)), names(features(trade, counts))]).toEqual([quick, menu])
})

test('stores of one reseller see no tutorials', () => {
  storage.set('supplier_id', 116)
  expect(names(features(2, counts))).not.toContain('视频教程')
})

test.each([
  // rights, what is tapped, where it leads
  [['seeSalary'], '员工管理', '/pages/tabbar/home/EmployeeManagement/EmployeeManagement'],
  [['paySetting'], '员工管理', undefined],
  [['paySetting'], '支出管理', '/pages/tabbar/home/PaymentManagement/PaymentManagement'],
  [['seeSalary'], '连锁管理', undefined],
  [[], '系统设置', '/pages/tabbar/home/Chainmanagement/Chainmanagement'],
  ['administrator', '连锁管理', '/pages/tabbar/home/businessSettings/businessSettings'],
])('with %j, a tap on %s leads to %s', (rights, text, path) => {
  if (rights === 'administrator') storage.set('is_admin', 1)
  else storage.set('menusRouter', rights as string[])
  openEntry(features(2, counts).find(entry => entry.text === text)!)
  expect(screens.length > 1 ? topScreen()!.path : undefined).toBe(path)
})

test('a school deducts from the cards of a whole class', () => {
  expect(quickFunctions(10)[1]!.to).toBe('/pages/tabbar/home/MemberConsumption/batchCard')
})
