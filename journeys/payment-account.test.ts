import { expect, test } from 'vitest'
import { counter } from './counter'
import { enter, person } from './person'

const owner = await person()
const { screen, page, signIn, ask } = owner
const { tap } = counter(owner)

/** Takes what the wheel shows first. */
async function takeFirst(field: string) {
  const yes = screen.getByRole('button', { name: '确认' })
  await tap(screen.getByPlaceholder(field, { exact: true }), yes)
  await yes.tap()
  await yes.waitFor({ state: 'hidden' })
}

const paper = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNkYAAAAAYAAjCB0C8AAAAASUVORK5CYII=', 'base64')

test('applies for a payment account of her own, with every paper that is asked for', async () => {
  await signIn()
  await screen.getByText('系统设置').tap()
  await screen.getByText('支付开户').tap()
  await screen.getByText('个人', { exact: true }).tap()
  await enter(screen.getByPlaceholder('请输入经营名称'), '芳芳美甲')
  await screen.getByRole('button', { name: '确定' }).tap()
  await screen.getByText('请选择商户类型').waitFor()

  await takeFirst('选择')
  await enter(screen.getByPlaceholder('请输入主营业务'), '美甲服务')
  await takeFirst('请选择所在区域')
  await enter(screen.getByPlaceholder('请输入详细地址'), '东华门街道100号一楼')
  await enter(screen.getByPlaceholder('请输入负责人姓名'), '王芳')
  await enter(screen.getByPlaceholder('请输入负责人手机号'), '13912345678')
  await enter(screen.getByPlaceholder('请输入负责人证件号码'), '33010219900101123X')
  await screen.getByPlaceholder('请选择开始日期').tap()
  await screen.locator('.confirm').tap()
  await screen.getByText('长期').tap()
  await enter(screen.getByPlaceholder('请输入银行卡号'), '6222021202012345678')
  await screen.getByPlaceholder('请选择开户行').tap()
  await enter(screen.getByPlaceholder('请输入开户行名称查询'), '招商银行北京')
  await screen.getByText('招商银行北京东城区支行').tap()

  await screen.getByRole('button', { name: '确定' }).tap()
  await page.getByText('请上传身份证人像面').waitFor()
  for (const name of await screen.locator('figcaption').allTextContents()) {
    if (/协议-[23]/.test(name)) continue
    const chooser = page.waitForEvent('filechooser')
    await screen.getByLabel(`上传${name.trim()}`).tap()
    await (await chooser).setFiles({ name: 'paper.png', mimeType: 'image/png', buffer: paper })
    await screen.getByLabel(`查看${name.trim()}`).waitFor()
  }
  await screen.getByRole('button', { name: '确定' }).tap()
  await screen.getByText('提现账号').waitFor()
  await screen.getByText('支付开户').tap()
  await screen.getByText('正在审核中').waitFor()
  expect((await ask('/mch/info'))?.images).toHaveLength(8)
})
