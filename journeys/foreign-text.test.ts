import { expect, test } from 'vitest'
import { person } from './person'

const { page, screen, url } = await person()

test('shows a text of somebody else without letting it act', async () => {
  const content =
    '<p onclick="steal()">第一条<o:p>&nbsp;</o:p></p><img src="/none" onerror="document.title = 1"><script>document.title = 2</script>'
  await page.route('**/api/agreement', route => route.fulfill({ json: { code: 0, msg: '', data: { content } } }))
  await page.goto(url)
  await screen.getByRole('button', { name: '《用户服务协议》' }).tap()
  await screen.getByText('第一条').waitFor()
  expect(await screen.locator('.rich').innerHTML()).toBe('<p>第一条 </p><img src="/none">')
  expect(await page.title()).toBe('Velmora')
})
