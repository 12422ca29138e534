import { test } from 'vitest'
import { person } from './person'

const { page, screen, url } = await person()

test('offers the new build when the service no longer has a part of this one', async () => {
  await page.goto(url)
  await page.route('**/assets/login-*.js', route => route.fulfill({ status: 404 }))
  await page.route(`${url}/`, route => route.fulfill({ body: 'another build' }))
  await screen.getByRole('button', { name: '立即注册' }).tap()
  await page.getByText('新版本已就绪，刷新后即可使用').waitFor()
})
