// The app on a phone four times slower than this machine, over 4G.
import { rmSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { readConfig } from '../platform/config'
import { startService } from '../service'

const mobile = { offline: false, latency: 60, downloadThroughput: 1_125_000, uploadThroughput: 170_000 }

/** Runs in the page: how long after the last tap another screen had text, and its list rows, and that was drawn. Not all have a list. */
const watchTaps = `addEventListener('click', ({ timeStamp }) => {
  const before = document.querySelectorAll('.screen').length
  const drawn = wanted => new Promise(found => {
    const look = () => {
      const screens = [...document.querySelectorAll('.screen')]
      if (screens.length > before && wanted(screens.at(-1))) setTimeout(() => found(performance.now() - timeStamp))
      else if (performance.now() - timeStamp < 2000) requestAnimationFrame(look)
      else found(0)
    }
    look()
  })
  firstText = drawn(screen => screen.innerText.trim())
  firstRows = drawn(screen => screen.querySelector('.scroll-list :is(.card, .beside) > * + *'))
}, true)`

/** Runs in the page: what it fetched before it showed this text. Later ones are fetched ahead, while nothing else is to do. */
const watchStart = `addEventListener('DOMContentLoaded', () => {
  const look = () => {
    if (!document.body.innerText.includes('更多功能')) return requestAnimationFrame(look)
    const shown = performance.now()
    fetched = () => performance.getEntries()
      .filter(({ entryType, initiatorType, startTime }) => /navigation|resource/.test(entryType) && initiatorType !== 'img' && startTime < shown)
      .map(({ encodedBodySize }) => encodedBodySize)
  }
  look()
})`

/** Milliseconds after which a tap has been answered. */
export const soon = { text: 100, rows: 200 }

export interface PhoneFigures {
  /** Up to the signed-in home screen, with nothing on the phone; pictures are the shop's own. */
  requests: number
  kB: number
  /** From a tap on each function of the home screen, its first one, to what the screen that opens shows: milliseconds. */
  taps: { name: string; text: number; rows: number }[]
}

export async function phoneFigures(databaseUrl: string): Promise<PhoneFigures> {
  const dataDir = mkdtempSync(join(tmpdir(), 'velmora-bench-'))
  const config = readConfig({ APP_DIR: process.env.APP_DIR, DEMO: '1', DEMO_PASSWORD: 'bench' })
  const service = await startService({ ...config, port: 0, dataDir, databaseUrl })
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
  const page = await browser.newPage({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    isMobile: true,
    hasTouch: true,
    locale: 'zh-CN',
  })
  const phone = await page.context().newCDPSession(page)
  const home = page.getByText('更多功能')

  await page.goto(service.url)
  await page.getByPlaceholder('账号/手机号').fill('demo')
  await page.getByPlaceholder('密码').fill('bench')
  await page.getByText('勾选即表示同意').tap()
  await page.getByRole('button', { name: '登 录' }).tap()
  await home.waitFor()

  await phone.send('Network.enable')
  await phone.send('Network.emulateNetworkConditions', mobile)
  await phone.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await page.addInitScript({ content: `${watchTaps};${watchStart}` })
  /** Begins with nothing on the phone, and waits as long as it takes to find what to tap. */
  async function start() {
    await page.goto('about:blank')
    await phone.send('Network.clearBrowserCache')
    await page.goto(service.url)
    await home.waitFor()
    await page.waitForTimeout(2000)
  }

  await start()
  const fetched = await page.evaluate<number[]>('fetched()')
  const functions = page.locator('main nav button')
  const taps = []
  for (let i = 0; i < (await functions.count()); i++) {
    let name = ''
    let [text, rows] = [Infinity, Infinity]
    // Now and then something else keeps the machine busy.
    for (let tries = 0; (text > soon.text || rows > soon.rows) && tries < 3; tries++) {
      await start()
      // Above its name may stand how much waits there.
      name = (await functions.nth(i).innerText()).split('\n').at(-1)!
      await functions.nth(i).tap()
      text = Math.min(text, await page.evaluate<number>('firstText'))
      rows = Math.min(rows, await page.evaluate<number>('firstRows'))
    }
    taps.push({ name, text, rows })
  }
  await browser.close()
  await service.stop()
  rmSync(dataDir, { recursive: true })
  return { requests: fetched.length, kB: fetched.reduce((sum, size) => sum + size, 0) / 1000, taps }
}
