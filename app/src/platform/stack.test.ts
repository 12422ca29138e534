import { beforeEach, expect, test, vi } from 'vitest'
import { back, depthOf, onPageNotFound, open, openLink, openWhen, relaunch, replace, resolvePath, screens, topScreen } from './stack'

const home = '/pages/tabbar/home/index'
const stock = '/pages/tabbar/home/stock/warehousing'

beforeEach(() => void relaunch(home))

test('parameters arrive whole, as a copy', () => {
  const member = { name: '张&三=?#%20"', cards: [{ id: 1 }] }
  open(stock, { member, page: 2 })
  member.cards[0]!.id = 9
  expect(topScreen()?.query).toEqual({ member: { name: '张&三=?#%20"', cards: [{ id: 1 }] }, page: 2 })
})

test.each([
  ['./stock/warehousing', home, stock],
  ['../index', stock, home],
  ['pages/login/login', home, '/pages/tabbar/home/pages/login/login'],
  ['/pages/login/login', stock, '/pages/login/login'],
])('%s, written on %s, leads to %s', (link, from, to) => expect(resolvePath(link, from)).toBe(to))

test('a text link brings its query; a screen that does not exist changes nothing and is reported', () => {
  expect(openLink('./stock/warehousing?id=7&name=%E5%BA%97')).toBe(true)
  expect(topScreen()).toMatchObject({ path: stock, query: { id: '7', name: '店' } })
  const missing = vi.fn()
  onPageNotFound(missing)
  expect(openLink('pages/login/login')).toBe(false)
  expect(missing).toHaveBeenCalledWith('/pages/tabbar/home/stock/pages/login/login')
  expect(screens).toHaveLength(2)
})

test('the screen beneath stays and is shown again; the first one cannot be left', () => {
  const first = topScreen()!
  const shown = vi.fn()
  const hidden = vi.fn()
  first.onShow.add(shown)
  first.onHide.add(hidden)
  open(stock)
  replace('/pages/login/agreement')
  open(stock)
  expect(depthOf(home)).toBe(2)
  expect(depthOf('/pages/login/login')).toBe(-1)
  back(9)
  expect(topScreen()).toBe(first)
  back()
  expect(topScreen()).toBe(first)
  expect([hidden.mock.calls.length, shown.mock.calls.length]).toEqual([1, 1])
})

test('a screen that must be told something first is there at once, and closes when nothing comes', async () => {
  const there = openWhen(stock, Promise.resolve({ id: 7 }))
  expect(topScreen()).toMatchObject({ path: stock, query: {} })
  expect(await there).toBe(true)
  expect(topScreen()?.query).toEqual({ id: 7 })

  for (const nothing of [Promise.resolve(undefined), Promise.reject(new Error('no network'))]) {
    expect(await openWhen('/pages/login/agreement', nothing)).toBe(false)
    expect(topScreen()?.path).toBe(stock)
  }

  // Whoever has gone back meanwhile stays where he is.
  const late = openWhen('/pages/login/agreement', Promise.resolve({}))
  back()
  expect(await late).toBe(false)
  expect(topScreen()?.path).toBe(stock)
})
