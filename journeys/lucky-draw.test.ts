import { expect, test } from 'vitest'
import { enter, person } from './person'

const { page, screen, signIn, ask, play, agree } = await person()
const picture = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')

async function choosePicture() {
  await screen.getByLabel('添加图片').tap()
  const chooser = page.waitForEvent('filechooser')
  await page.getByText('从手机相册选择').tap()
  await (await chooser).setFiles({ name: 'prize.png', mimeType: 'image/png', buffer: picture })
  return page.getByText('确定', { exact: true })
}

async function addPicture() {
  await (await choosePicture()).tap()
  await screen.getByLabel('查看图片').waitFor()
}

test('two prizes make room for others, and a member draws', async () => {
  await signIn()
  await screen.getByText('营销裂变').tap()
  await screen.getByText('抽奖活动').tap()
  await screen.getByText('奖品设置').tap()
  const prizes = screen.locator('article')
  await screen.getByLabel('添加').tap()
  await page.getByText('奖品数量不能超过8个,请删除一个商品后重试').waitFor()
  for (const name of ['谢谢参与', '护手霜']) {
    await prizes.filter({ hasText: name }).tap()
    await screen.getByRole('button', { name: '删除' }).tap()
    await agree()
    await prizes.filter({ hasText: name }).waitFor({ state: 'detached' })
  }
  await screen.getByText('添加至八个奖品后自动开启活动').waitFor()
  const { mobile } = (await ask('/users', { limit: 30 })).list.find(member => /^1\d{10}$/.test(member.mobile))!
  await expect(play('抽奖', { mobile, way: '' })).rejects.toThrow('该抽奖活动未开启')

  await screen.getByLabel('添加').tap()
  await screen.getByPlaceholder('请选择奖品').tap()
  await enter(screen.getByPlaceholder('请输入名称或条码'), '薰衣草精油')
  await page.keyboard.press('Enter')
  await screen.getByText('薰衣草精油').tap()
  await screen.getByRole('button', { name: '确定' }).tap()
  const chance = screen.getByLabel('中奖概率')
  await enter(chance, '3000')
  await page.getByText('大于剩余概率').waitFor()
  await enter(chance, '700')
  await (await choosePicture()).waitFor()
  // Gives up the picture, not the form.
  await page.goBack()
  await addPicture()
  await screen.getByRole('button', { name: '保存' }).tap()
  await prizes.filter({ hasText: '薰衣草精油' }).waitFor()

  await screen.getByLabel('添加').tap()
  await screen.getByText('优惠券', { exact: true }).tap()
  await screen.getByPlaceholder('请选择优惠券').tap()
  await screen.getByText('9折').first().tap()
  expect(await chance.inputValue()).toBe('1800')
  await addPicture()
  await screen.getByRole('button', { name: '保存' }).tap()
  await prizes.nth(7).waitFor()
  await screen.getByLabel('返回').tap()

  await screen.getByText('抽奖设置').tap()
  await enter(screen.getByLabel('每日可抽奖次数'), '2')
  await screen.getByRole('button', { name: '保存' }).tap()
  await screen.getByText('客户中奖记录').waitFor()
  for (let draws = 0; draws < 2; draws++) await play('抽奖', { mobile, way: '免费' })
  await expect(play('抽奖', { mobile, way: '免费' })).rejects.toThrow('今日抽奖次数已用完')
  await screen.getByText('客户中奖记录').tap()
  await enter(screen.getByPlaceholder('请输入会员信息'), mobile)
  await page.keyboard.press('Enter')
  await screen.locator('article', { hasText: mobile }).nth(1).waitFor()
})
