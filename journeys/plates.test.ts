import type { Locator } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { counter } from './counter'
import { person } from './person'

const cashier = await person()
const { page, screen, signIn, ask } = cashier
const { home, button } = counter(cashier)

/** What the camera sees of a car. */
async function photograph(plate: string, look: string): Promise<Buffer> {
  const street = await page
    .context()
    .browser()!
    .newPage({ viewport: { width: 1200, height: 900 } })
  await street.setContent(`<body style="display: grid; place-items: center; height: 880px; background: #333; color: #fff">
    <p style="font-size: 40px">洗车打蜡 电话 13812345678</p><b style="padding: 10px 30px; font: 700 110px sans-serif; ${look}">${plate}</b>`)
  const picture = await street.screenshot()
  await street.close()
  return picture
}

async function scan(opener: Locator, plate: string, look: string) {
  const buffer = await photograph(plate, look)
  const [camera] = await Promise.all([page.waitForEvent('filechooser'), opener.tap()])
  await camera.setFiles({ name: 'car.png', mimeType: 'image/png', buffer })
}

async function type(plate: string) {
  for (const key of plate) await page.locator('.keys:visible').getByRole('button', { name: key, exact: true }).tap()
}

const blue = 'background: #1552b8'

// A busy machine is slow to read a plate.
vi.setConfig({ testTimeout: 300_000 })
page.setDefaultTimeout(90_000)

test('a scanned plate leads to its member; one that nobody has is given to somebody, one that cannot be read is typed', async () => {
  await signIn()
  await ask('/industry/update', { id: 1 })
  await page.reload()
  const loaded: string[] = []
  page.on('request', request => loaded.push(request.url()))
  const scanner = home.getByText('扫车牌')

  await scan(scanner, '沪A·D12345', 'background: linear-gradient(#fff, #3b6); color: #000; transform: rotate(-8deg)')
  await screen.getByText('无此车辆信息～').waitFor()
  // Misread plates are corrected by hand.
  await button('修改').tap()
  await page.getByLabel('删除').tap()
  await type('6')
  await button('查询').tap()
  await screen.getByText('车牌：沪AD12346').waitFor()
  await button('添加为子车辆').tap()
  const member = screen.locator('.member').first()
  const name = await member.locator('.name').textContent()
  await member.tap()
  const cars = screen.locator('.van-cell', { hasText: '车辆管理' })
  await cars.getByText('沪AD12346').waitFor()

  await cars.tap()
  await button('新增').tap()
  await screen.getByPlaceholder('请输入车牌').tap()
  await type('京A12345')
  await button('完成').tap()
  await button('保存').tap()
  await screen.getByText('京A12345').waitFor()
  for (let back = 0; back < 2; back++) await page.goBack()
  await home.waitFor()

  const asked = loaded.length
  await scan(scanner, '京A·12345', `${blue}; filter: blur(3px)`)
  await screen.getByText(name!).first().waitFor()
  await screen.getByText('会员详情').waitFor()
  await page.goBack()
  // It is kept from the first scan.
  expect(loaded.slice(asked).filter(url => /onnx|wasm/.test(url))).toEqual([])

  await scan(scanner, '请勿停车', blue)
  await page.getByText('未识别到车牌，请手动输入').waitFor()
  await type('京A12345')
  await button('查询').tap()
  await screen.getByText('会员详情').waitFor()
})
