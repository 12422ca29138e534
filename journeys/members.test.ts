import { expect, test } from 'vitest'
import { enter, person } from './person'

const { page, screen, signIn } = await person()

const button = (name: string) => screen.getByRole('button', { name, exact: true })
const search = async (text: string) => {
  await enter(screen.getByPlaceholder('请输入关键字'), text)
  await screen.getByPlaceholder('请输入关键字').press('Enter')
}

test('adds a member whom another one brought, finds her by phone, raises her grade and gives her points', async () => {
  await signIn()
  await screen.getByText('会员管理').tap()
  await button('添加会员').tap()
  await enter(screen.getByPlaceholder('请输入姓名'), '林小雨')
  await enter(screen.getByPlaceholder('请输入手机号'), '19900005678')
  // As a scanner types: the form stays open.
  await screen.getByPlaceholder('非必填').focus()
  await page.keyboard.type('88001234\n')
  await screen.getByPlaceholder('点击选择推荐人').tap()
  const referrer = screen.locator('.member .name').first()
  const name = (await referrer.textContent())!
  await referrer.tap()
  expect(await screen.getByPlaceholder('点击选择推荐人').inputValue()).toBe(name)
  await button('保存').tap()

  // Her page is shown in place of the form.
  await screen.getByText('会员详情').waitFor()
  await screen.locator('.van-cell', { hasText: '推荐人' }).getByText(name).waitFor()
  await button('返回').tap()
  await screen.locator('.member', { hasText: '林小雨' }).waitFor()
  await search('5678')
  await screen.locator('.member', { hasText: '林小雨' }).tap()

  await screen.getByText('会员折扣').tap()
  await screen.getByText('金卡会员').tap()
  await screen.locator('.van-cell', { hasText: '会员折扣' }).getByText('金卡会员').waitFor()

  await screen.getByText('积分兑换').tap()
  await screen.getByText('积分调整').tap()
  await enter(screen.getByLabel('增加'), '30')
  await enter(screen.getByLabel('减少'), '50')
  await page.getByText('调整后积分不可小于0').waitFor()
  await enter(screen.getByPlaceholder('请输入调整备注'), '开业活动')
  await button('确定').tap()
  await screen.getByText('剩余积分：30').waitFor()
  await screen.getByText('积分记录').tap()
  await screen.getByText('备注：开业活动').waitFor()
  await button('返回').tap()
  await button('返回').tap()
  await screen.getByText('剩余: 30').waitFor()
  expect(await page.locator('.screen').count()).toBe(3)

  // Somebody else brought her, after all.
  await screen.getByLabel('清除推荐人').tap()
  await screen.getByText('点击选择推荐人').tap()
  const other = screen.locator('.member .name').nth(2)
  const another = (await other.textContent())!
  const readAnew = page.waitForResponse(reply => reply.url().endsWith('/users/info'))
  await other.tap()
  expect((await (await readAnew).json()).data.user.parent.name).toBe(another)
  await screen.locator('.van-cell', { hasText: '推荐人' }).getByText(another).waitFor()
})
