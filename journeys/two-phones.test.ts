import { expect, test } from 'vitest'
import { enter, person } from './person'

const { page, url, screen, signIn, ask } = await person()
const field = (label: string) => screen.locator('.van-field', { hasText: label }).locator('input')

/** Opens a form, lets another phone change the same record, then changes something else and saves. */
async function edit(form: string, elsewhere: () => Promise<unknown>, label: string, text: string, button: string) {
  await page.goto(`${url}/#/pages/tabbar/home/Chainmanagement/${form}`)
  await page.reload()
  await expect.poll(() => field(label).inputValue()).not.toBe('')
  await elsewhere()
  await enter(field(label), text)
  await screen.getByRole('button', { name: button, exact: true }).tap()
  await page.getByText('保存成功').waitFor()
}

test('two phones with the same record open each save what they changed', async () => {
  await signIn()
  const { id } = (await ask('/store/admin', { limit: 999 })).list.find(({ is_admin }) => !is_admin)!
  await edit(`systemOperatorAdd?id=${id}`, () => ask('/store/admin/post', { id, status: 2 }), '操作员姓名', '许诺', '保存')
  expect((await ask('/store/admin/info', { id })).info).toMatchObject({ name: '许诺', status: 2 })

  const [grade] = await ask('/levelSet/levelList', {})
  const level_id = grade!.id
  await edit(
    `membershipGrade/membershipGrade?id=${level_id}`,
    () => ask('/levelSet/save', { level_id, service_radio: 71 }),
    '折扣等级名称',
    '会员',
    '保存',
  )
  expect(await ask('/levelSet/info', { id: level_id })).toMatchObject({ name: '会员', service_radio: 71 })
})
