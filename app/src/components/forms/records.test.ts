import { Field } from 'vant/es'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, reactive } from 'vue'
import RecordList from '@/components/lists/RecordList.vue'
import { useList } from '@/components/lists/useList'
import QevDropdownColumn from '@/components/menus/qev-dropdown-item/QevDropdownColumn.vue'
import Dialog from '@/components/popups/Dialog.vue'
import user from '@/members/user.vue'
import * as dialogs from '@/platform/dialogs'
import type { Reply } from '@/platform/screen'
import { back, screens } from '@/platform/stack'
import { show } from '@/platform/testing'
import RecordForm from './RecordForm.vue'
import { useLoaded, type Loading } from './useLoaded'
import { fillFields, useRecordForm } from './useRecordForm'

const settle = () => new Promise(resolve => setTimeout(resolve))
const reply = <T>(code: number, data: T): Reply<T> => ({ data: { code, msg: '', data } })

test('a form saves nothing before its record has come, once for two taps, and again after a refusal', async () => {
  let loads = false
  let answer = (_: Reply<unknown>) => {}
  const [save, load] = [vi.fn(), vi.fn()]
  const job = reactive({ name: '' })
  const Page = defineComponent(() => {
    const form = useRecordForm()
    void form.load(
      async () => reply(loads ? 0 : -100001, { name: '前台', secret: 1 }),
      data => fillFields(job, data),
    )
    async function post() {
      save({ ...job })
      if (!(await form.send(new Promise(resolve => (answer = resolve))))) return
      form.reloadBeneath()
      form.leave()
    }
    return () => h(RecordForm, { title: '岗位', form, save: post })
  })
  const { element, tap, text } = show(Page, {}, { load })
  const submit = () => element.querySelector('form')!.dispatchEvent(new Event('submit'))
  await settle()
  submit()
  await settle()
  expect([save.mock.calls.length, text().includes('加载失败')]).toEqual([0, true])

  loads = true
  tap('重新加载')
  await settle()
  submit()
  await settle()
  submit()
  await settle()
  expect(save.mock.calls).toEqual([[{ name: '前台' }]])
  answer(reply(-1, null))
  await settle()
  submit()
  await settle()
  expect([save.mock.calls.length, screens.length]).toEqual([2, 2])
  answer(reply(0, null))
  await settle()
  expect([load.mock.calls.length, screens.length]).toEqual([1, 1])
})

test('a plain field takes cents, in a form and in a dialog', async () => {
  const cents = () => h('input', { type: 'number', value: '12.5' })
  const [save, yes] = [vi.fn(), vi.fn()]
  const Asked = defineComponent(() => {
    const form = useRecordForm()
    return () => [h(RecordForm, { title: '运费', form, save }, cents), h(Dialog, { onYes: yes }, cents)]
  })
  const { tap } = show(Asked)
  tap('保存')
  tap('确认')
  await settle()
  expect([save.mock.calls.length, yes.mock.calls.length]).toEqual([1, 1])
})

test('whoever saves too early is shown the first mistake', async () => {
  const shown: string[] = []
  Element.prototype.scrollIntoView = function () {
    shown.push(this.textContent!)
  }
  const field = (message: string) => h(Field, { rules: [{ required: true, message }] })
  const { element } = show(
    defineComponent(() => {
      const form = useRecordForm()
      return () => h(RecordForm, { title: '岗位', form, save: () => {} }, () => [field('请输入名称'), field('请输入价格')])
    }),
  )
  element.querySelector('form')!.dispatchEvent(new Event('submit'))
  await vi.waitFor(() => expect(shown).toEqual(['请输入名称']))
})

test('a record that is deleted leaves the list, which is not asked for again', async () => {
  const rows = [
    { id: 1, name: '瓶' },
    { id: 2, name: '盒' },
  ]
  const [question, remove, choose] = [vi.fn(async () => reply(0, { all: rows })), vi.fn(async () => reply(0, null)), vi.fn()]
  const Page = defineComponent(() => {
    const list = useList<(typeof rows)[0]>(question)
    return () => h(RecordList<(typeof rows)[0]>, { title: '单位', list, remove, onChoose: choose })
  })
  const { tap, text } = show(Page)
  await settle()
  tap('删除')
  await settle()
  await vi.waitFor(() => document.querySelector<HTMLElement>('.van-dialog__confirm')!.click())
  await vi.waitFor(() => expect(text()).not.toContain('瓶'))
  expect([remove.mock.calls.length, question.mock.calls.length, choose.mock.calls.length]).toEqual([1, 1, 0])
})

test('a list that did not come says so, and comes with a tap', async () => {
  const question = vi.fn(async () =>
    question.mock.calls.length > 1 ? reply(0, { all: [{ id: 1, name: '瓶' }] }) : reply(-100001, null as never),
  )
  const Page = defineComponent(() => {
    const list = useList<{ id: number; name: string }>(question, { retry: 'never' })
    return () => h(RecordList<{ id: number; name: string }>, { title: '单位', list })
  })
  const { tap, text } = show(Page)
  await settle()
  expect(text()).toContain('加载失败')
  tap('重新加载')
  await settle()
  expect([text().includes('瓶'), text().includes('加载失败')]).toEqual([true, false])
})

test('a filter menu holds one choice for each group, and shows deleted members at once', async () => {
  const success = vi.fn()
  const group = (key: string) => ({
    key,
    title: key,
    default: '',
    list: [
      { text: `${key}1`, value: '1' },
      { text: `${key}2`, value: '2' },
    ],
  })
  const { tap } = show(QevDropdownColumn, {
    options: [group('money'), group('birthday'), group('is_delete'), group('odd')],
    onSuccess: success,
  })
  for (const choice of ['money1', 'money2', 'birthday1', 'birthday1', 'odd1', '确定', 'is_delete1']) tap(choice)
  const chosen = { money: '2', birthday: '', is_delete: '', odd: '' }
  expect(success.mock.calls.map(([result]) => result.data)).toEqual([chosen, { ...chosen, is_delete: '1' }])
})

test.each([
  [{ name: '陈', consume: '0', arrears: '0.00' }, '', '陈陈从未消费'],
  // A card without limit pays nothing.
  [{ name: '陈', consume: '0.00', dissipate_date: '2027-01-01', arrears: '0.00' }, '', '陈陈最近消费:2027-01-01'],
  [
    { name: '陈', consume: '9.00', dissipate_date: '2027-01-01', arrears: '5.00', card_number: '88' },
    '',
    '陈陈欠款5.00(88)最近消费:2027-01-01',
  ],
  [{ name: '陈', consume: '9.00', level: { name: '金卡' }, car_numbers: '浙A1,浙A2' }, 1, '陈陈金卡浙A1,浙A2恢复'],
])('a member in a list: %o', (item, isdelete, shown) => {
  const [recover, click] = [vi.fn(), vi.fn()]
  const { text, tap, element } = show(user, { item, isdelete, onRecover: recover })
  element.addEventListener('click', click)
  expect(text().replaceAll(' ', '')).toBe(shown)
  if (!isdelete) return
  tap('恢复')
  expect([recover.mock.calls, click.mock.calls.length]).toEqual([[[item]], 0])
})

test('a form that was left after a lost reply ends with what had been saved', async () => {
  vi.spyOn(dialogs, 'showMessage').mockResolvedValue(undefined as never)
  vi.stubGlobal(
    'fetch',
    async () => new Response(JSON.stringify({ code: 0, msg: '', data: { earlier: { time: '9:05', money: null, data: null } } })),
  )
  const load = vi.fn()
  let form!: ReturnType<typeof useRecordForm>
  show({ setup: () => ((form = useRecordForm()), () => null) }, {}, { load })
  await form.send(async () => reply(-100001, null))
  back()
  await vi.waitFor(() => expect([load.mock.calls.length, screens.length]).toEqual([1, 1]))
})

test('a reply that never comes leaves no loading sign over what was loaded again', async () => {
  vi.useFakeTimers()
  const answers: ((reply: Reply<string>) => void)[] = []
  let form!: Loading
  show({
    setup() {
      form = useLoaded(() => new Promise<Reply<string>>(resolve => answers.push(resolve)), { onShow: true }).form
      return () => null
    },
  })
  for (const shown of screens.at(-1)!.onShow) shown()
  answers[1]!(reply(0, 'new'))
  await vi.advanceTimersByTimeAsync(1000)
  expect(form.loading).toBe(false)
  vi.useRealTimers()
})
