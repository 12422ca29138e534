// A person at the counter: a phone-sized browser on a service with the demo shop.
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Calls } from '@velmora/contract'
import { chromium, type BrowserContextOptions, type Locator, type Page } from 'playwright-core'
import { afterAll, afterEach, expect, inject } from 'vitest'
import { readConfig } from '../service/src/platform/config'
import { copyDatabase } from '../service/src/platform/testing'
import { startService } from '../service/src/service'

const password = 'journey'

export interface Person {
  page: Page
  url: string
  /** Asks the sandbox, as its page does. */
  sandbox(path: string, sent?: object): Promise<Response>
  /** Does what somebody outside does, and pays what he is asked to. */
  play(what: string, sent: Record<string, string>): Promise<Record<string, unknown>>
  /** The screen that is seen: others lie beneath it. */
  screen: ReturnType<Page['locator']>
  signIn(): Promise<void>
  /** Waits for a message that goes by itself. */
  reads(message: string): Promise<void>
  /** Says yes to a question. */
  agree(): Promise<void>
  /** From another app, or after a call. */
  comeBack(): Promise<void>
  /** Asks the service itself, past the app. */
  ask<Path extends keyof Calls>(path: Path, sent?: Calls[Path]['sent']): Promise<Calls[Path]['data']>
}

/** Types as people do: a figure goes by itself, any other text is deleted first. */
export async function enter(field: Locator, text: string) {
  if (!(await field.evaluate(input => input === document.activeElement))) await field.tap()
  const old = await field.evaluate((input: HTMLInputElement) => (/decimal|numeric/.test(input.inputMode) ? '' : input.value))
  if (old) await field.press('End')
  for (const _ of old) await field.press('Backspace')
  await field.pressSequentially(text)
}

export async function person(phone: BrowserContextOptions = {}): Promise<Person> {
  const dataDir = mkdtempSync(join(tmpdir(), 'velmora-journey-'))
  cpSync(inject('demoFiles'), dataDir, { recursive: true })
  const service = await startService({
    ...readConfig({ APP_DIR: process.env.APP_DIR, DEMO: '1', DEMO_PASSWORD: password }),
    port: 0,
    dataDir,
    databaseUrl: await copyDatabase('demo'),
  })
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM, args: ['--lang=zh-CN'] })
  afterAll(async () => {
    // Calls that are still on their way are nobody's fault.
    await page.unrouteAll({ behavior: 'ignoreErrors' })
    await browser.close()
    await service.stop()
    rmSync(dataDir, { recursive: true, force: true })
  })

  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    isMobile: true,
    hasTouch: true,
    locale: 'zh-CN',
    ...phone,
  })
  const page = await context.newPage()
  page.setDefaultTimeout(30_000)
  // Its own policy keeps nothing from a page that it needs; the handlers in foreign texts are another matter.
  const blocked: string[] = []
  page.on('console', said => void (/^(?!Executing inline event).*Content Security Policy/.test(said.text()) && blocked.push(said.text())))
  const thrown: string[] = []
  page.on('pageerror', error => thrown.push(error.message))
  afterEach(() => expect({ blocked, thrown }).toEqual({ blocked: [], thrown: [] }))
  const screen = page.locator('.screen:visible')
  const sandbox: Person['sandbox'] = (path, sent) =>
    fetch(`${service.url}/sandbox/${path}`, {
      ...(sent && { method: 'POST', body: JSON.stringify(sent) }),
      headers: { 'sandbox-key': new URL(service.sandbox!).searchParams.get('key')!, 'Content-Type': 'application/json' },
    })
  return {
    page,
    url: service.url,
    sandbox,
    async play(what, sent) {
      const { list, stores } = await (await sandbox('acts')).json()
      const place = list.findIndex((act: { what: string }) => act.what === what)
      const { code, data, msg } = await (await sandbox(`act/${place}`, { store: stores[0].id, sent })).json()
      if (code < 0) throw new Error(msg)
      if (data?.['待支付']) {
        const asked = async () =>
          (await (await sandbox('charges')).json()).list.find(({ status }: { status: string }) => status === 'waiting')
        await expect.poll(asked).toBeTruthy()
        await sandbox(`charge/${(await asked()).id}`, { status: 'paid' })
      }
      return data ?? {}
    },
    screen,
    async signIn() {
      await page.goto(service.url)
      await enter(screen.getByPlaceholder('账号/手机号'), 'demo')
      await enter(screen.getByPlaceholder('密码'), password)
      await screen.getByText('勾选即表示同意').tap()
      await screen.getByRole('button', { name: '登 录' }).tap()
      await page.locator('[data-path="/pages/tabbar/home/index"]').waitFor()
    },
    reads: message => page.locator('.van-toast').getByText(message).waitFor(),
    agree: () => page.locator('.van-dialog__confirm').tap(),
    comeBack: () => page.evaluate(() => void document.dispatchEvent(new Event('visibilitychange'))),
    async ask(path, sent) {
      const ApiToken = await page.evaluate(() => JSON.parse(localStorage.user_token))
      const reply = await fetch(`${service.url}/api${path}`, {
        method: 'POST',
        headers: { ApiToken, 'Content-Type': 'application/json' },
        body: JSON.stringify(sent ?? {}),
      })
      return (await reply.json()).data
    },
  }
}
