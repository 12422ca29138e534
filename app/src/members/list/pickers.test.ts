import type { MemberRecord } from '@velmora/contract/members/profile'
import { beforeEach, expect, test, vi } from 'vitest'
import { ApiCatalogue } from '@/api/catalogue'
import Picker from '@/pages/tabbar/home/Fourfunctionsofhomepage/slectFourfunctionsofhomepage.vue'
import Membermanagement from '@/pages/tabbar/home/MemberConsumption/Membermanagement.vue'
import { back, screens } from '@/platform/stack'
import { show } from '@/platform/testing'

const member = { id: 7, name: '王芳', mobile: '138****5678', car_numbers: '沪A0001,沪A0002' } as MemberRecord
const answer = (data: unknown, code = 0, msg = '') => Promise.resolve({ data: { code, msg, data } }) as never
const users = vi.spyOn(ApiCatalogue, 'users')
vi.spyOn(ApiCatalogue, 'userswarningcount').mockImplementation(() => answer({ count: 0 }))

beforeEach(() => {
  users
    .mockReset()
    .mockImplementation(() =>
      answer({ list: [member], total: 1, current_page: 1, last_page: 1, all_number: 1, card_number: 0, fit_number: 1, search: [] }),
    )
})

async function choose(page: typeof Picker, query: object, beneath: object = {}) {
  const shown = show(page, {}, beneath, { ...query })
  await vi.waitFor(() => expect(shown.text()).toContain('王芳'))
  shown.tap('王芳')
  return screens.map(({ path, query }) => [path.split('/').at(-1), query.id])
}

test.each([
  // opened with     then on the screen           asked with
  [{ type: 999 }, ['login', 'login', 'fastConsumption'], {}],
  [{ type: 998, name: '5678' }, ['login', 'login', 'CardItem'], { for_consume: 1, name: '5678' }],
  [{ type: 777 }, ['login', 'PickUp'], {}, ''],
  [{ type: 777, name: 'a0002' }, ['login', 'PickUp'], { name: 'a0002' }, '沪A0002'],
])('opened with %j, the picker goes on with the member', async (query, paths, asked, car_number?: string) => {
  expect((await choose(Picker, query)).map(([path]) => path)).toEqual(paths)
  expect(screens.at(-1)!.query).toEqual({ id: 7, ...(car_number !== undefined && { car_number }) })
  expect(users).toHaveBeenCalledExactlyOnceWith({ name: '', page: 1, limit: 30, ...asked })
})

test('otherwise it hands him to the screen beneath, or takes him off again', async () => {
  const beneath = { user: {}, users_id: '', orderOBj: {} }
  expect(await choose(Picker, { type: 997 }, beneath)).toHaveLength(1)
  expect(beneath).toEqual({ user: member, users_id: '', orderOBj: {} })
  await choose(Picker, { forConsume: 1 }, beneath)
  expect(beneath).toMatchObject({ users_id: 7, orderOBj: member })
  expect(users).toHaveBeenLastCalledWith(expect.objectContaining({ for_consume: 1 }))
  show(Picker, {}, beneath).tap('不选会员')
  expect([beneath, screens.length]).toEqual([{ user: member, users_id: '', orderOBj: {} }, 1])
})

test('whoever is added there does not stand behind all who have a card', async () => {
  const { element, text } = show(Picker, {}, {}, { forConsume: 1 })
  await vi.waitFor(() => expect(text()).toContain('王芳'))
  element.querySelector<HTMLElement>('[aria-label=添加会员]')!.click()
  back()
  await vi.waitFor(() => expect(users).toHaveBeenLastCalledWith({ name: '', page: 1, limit: 30 }))
})

test('a referrer is saved before the member’s page, which reads him anew, is seen again', async () => {
  const post = vi.spyOn(ApiCatalogue, 'userspost').mockImplementation(() => answer(null, -1, '数据不存在'))
  expect(await choose(Membermanagement, { type: 4, parentId: 9 }, {})).toHaveLength(2)
  expect(post).toHaveBeenCalledWith({ id: 9, parent_id: 7 })

  let save = () => {}
  post.mockImplementation(() => new Promise(resolve => (save = () => resolve(answer(null)))))
  expect(await choose(Membermanagement, { type: 4, parentId: 9 }, {})).toHaveLength(2)
  save()
  await vi.waitFor(() => expect(screens).toHaveLength(1))
})
