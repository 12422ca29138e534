import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import * as dialogs from '@/platform/dialogs'
import { topScreen } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import { useMemberForm, type MemberForm } from './useMemberForm'
import { useNewMember } from './useNewMember'

/** What the service answers to each post of a member, and whether that reaches the phone. */
let answers: ({ code: number; msg?: string; lost?: true } | undefined)[] = []
let posts: { body: Record<string, unknown>; key: string }[] = []

const known = '13700000000'

beforeEach(() => {
  storage.set('is_admin', 1)
  answers = []
  posts = []
  vi.stubGlobal('fetch', async (url: string, { body, headers }: { body: string; headers: Record<string, string> }) => {
    const ok = (data: object) => new Response(JSON.stringify({ code: 0, msg: '', data }))
    if (url.endsWith('/users/exist')) return ok({ is_exist: body.includes(known) ? 1 : 0, user: { id: 3 } })
    if (!url.endsWith('/users/post')) return ok({ list: [] })
    posts.push({ body: JSON.parse(body), key: headers['Request-Key']! })
    const answer = answers.shift()
    if (answer?.lost) throw new Error('lost')
    return answer ? new Response(JSON.stringify({ data: null, ...answer })) : ok({ users_id: 7 })
  })
})

function counter() {
  const added = vi.fn()
  let member!: MemberForm
  let newcomer!: ReturnType<typeof useNewMember>
  show({ setup: () => ((member = useMemberForm(undefined)), (newcomer = useNewMember(member, added)), () => null) })
  return { member, newcomer, added }
}

test('leaving a field and saving at once add one member; later only changes are sent', async () => {
  const { member, newcomer, added } = counter()
  member.user.name = '王芳'
  await newcomer.fieldLeft()
  expect(posts).toEqual([])
  member.user.mobile = '13800001111'
  const left = newcomer.fieldLeft()
  expect([await newcomer.save(), await left]).toEqual([true, undefined])
  expect(await newcomer.save()).toBe(true)
  expect(posts.filter(({ body }) => !body.id)).toHaveLength(1)
  expect(posts.length).toBeLessThan(3)
  expect(added).toHaveBeenCalledExactlyOnceWith(7)
  member.user.remark = '老客介绍'
  await newcomer.save()
  expect(posts.at(-1)!.body).toEqual({ id: 7, remark: '老客介绍' })
})

test('a lost reply takes nothing back, and he is added once whatever is typed since', async () => {
  answers = [{ code: 0, lost: true }]
  const { member, newcomer } = counter()
  Object.assign(member.user, { name: '王芳', mobile: '13800001111' })
  await newcomer.fieldLeft()
  expect(member.user.mobile).toBe('13800001111')
  member.user.name = '王芳芳'
  expect(await newcomer.save()).toBe(true)
  expect(posts.map(({ body }) => [body.id, body.name])).toEqual([
    ['', '王芳'],
    ['', '王芳芳'],
  ])
  expect(posts[1]!.key).toBe(posts[0]!.key)
})

test('a refusal takes back what was typed', async () => {
  answers = [{ code: -1, msg: '该手机号已是会员' }]
  const { member, newcomer } = counter()
  Object.assign(member.user, { name: '王芳', mobile: '13800001111' })
  await newcomer.fieldLeft()
  expect([member.user.name, member.user.mobile, member.id]).toEqual(['王芳', '', undefined])
})

test('whoever has a known number is told of, not added', async () => {
  const { member, newcomer } = counter()
  const found = vi.fn()
  member.onKnown(user => (found(user), (member.user.mobile = '')), true)
  Object.assign(member.user, { name: '王芳', mobile: known })
  await nextTick()
  await newcomer.fieldLeft()
  expect(found).toHaveBeenCalledWith({ id: 3 })
  expect(posts).toEqual([])
})

test('what is noted of him is not lost by going back before it is saved', async () => {
  vi.spyOn(dialogs, 'confirmed').mockResolvedValue(false)
  const { member, newcomer } = counter()
  const leave = () => topScreen()!.mayLeave!()
  Object.assign(member.user, { name: '王芳', mobile: '13800001111' })
  expect(await leave()).toBe(true)
  member.user.remark = '对精油过敏'
  expect(await leave()).toBe(false)
  await newcomer.save()
  expect(await leave()).toBe(true)
})
