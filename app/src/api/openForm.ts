// What a form posts is booked once, whatever becomes of the replies: it has one key from its opening until something is booked under it.
import { isLost, type ApiResponse, type Earlier, type Id, type RefusalReason } from '@velmora/contract/wire'
import { onUnmounted, reactive } from 'vue'
import { confirmed, showMessage } from '@/platform/dialogs'
import { toast } from '@/platform/feedback'
import { thisScreen, useAsk, type Reply } from '@/platform/screen'
import { storage, type UnansweredForm } from '@/platform/storage'
import { post as send, newKey, type CallOptions } from './http'

/** Several windows share the phone's memory. Each holds a lock by its name, which must not begin with "-", for as long as it is there. */
const thisWindow = `window ${newKey()}`
void navigator.locks?.request(thisWindow, () => new Promise(() => {}))
/** The keys of the forms that are open here. */
const open = new Set<string>()

function remember(form: UnansweredForm) {
  const all = storage.get('open_forms') || {}
  const others = (all[thisWindow] ?? []).filter(({ key }) => key !== form.key)
  storage.set('open_forms', { ...all, [thisWindow]: [...others, { ...form, account: storage.get('account') }] })
}

function forget(key: string) {
  const rest = Object.entries(storage.get('open_forms') || {})
    .map(([window, forms]) => [window, forms.filter(form => form.key !== key)] as const)
    .filter(([, forms]) => forms.length)
  storage.set('open_forms', Object.fromEntries(rest))
}

/** The forms that were left or broken off without an answer: here, and in windows that are gone. Nearly always there are none. */
function leftForms(): UnansweredForm[] | Promise<UnansweredForm[]> {
  const { [thisWindow]: ownForms = [], ...others } = storage.get('open_forms') || {}
  const isOwn = ({ account }: UnansweredForm) => account === storage.get('account')
  const left = ownForms.filter(form => isOwn(form) && !open.has(form.key))
  if (!Object.keys(others).length) return left
  return Promise.resolve(navigator.locks?.query()).then(locks => {
    const openWindows = new Set(locks?.held?.map(({ name }) => name))
    return [...left, ...Object.entries(others).flatMap(([window, forms]) => (openWindows.has(window) ? [] : forms.filter(isOwn)))]
  })
}

const giveBack = ({ key, charge_id }: UnansweredForm) => send<{ earlier?: Earlier }>('/form/giveBack', { key, charge_id })

/** What the user knows it by. */
const nameOf = ({ time, money }: Earlier) => `${time} 提交的${money ? `￥${money}` : '内容'}`

type Refused = { reason?: RefusalReason; earlier?: Earlier } | null

interface Options<Booked> {
  /** Runs when a post turns out to have been booked after all: the form ends with that, whatever it holds by now. */
  booked: (data: Booked, earlier: true) => void
  /** What the customer has paid for it by scan. */
  paid?: () => { money: string; charge_id: Id } | undefined
}

/**
 *   const form = useOpenForm({ booked: leave })
 *   const { code, msg } = await form.post(options => ApiCatalogue.usersrepayment(sent, options))
 */
export function useOpenForm<Booked>({ booked, paid = () => undefined }: Options<Booked>) {
  const ask = useAsk()
  const screen = thisScreen()
  let key = newKey()
  /** What was booked earlier and is the same as here, as the user says. That is settled once he leaves. */
  const same = new Set<string>()
  open.add(key)
  // The screen may stay when a pop-up goes.
  onUnmounted(() => {
    open.delete(key)
    same.forEach(forget)
    Object.assign(state, { posted: 0, unsure: false })
  })
  const state = reactive({
    /** Since when a post is on its way. */
    posted: 0,
    /** Nobody knows what became of a post. */
    unsure: false,
  })

  /** What is posted next is another form's. */
  function takeNewKey() {
    open.delete(key)
    open.add((key = newKey()))
    state.unsure = false
  }

  /** Nothing will be booked under the old key any more. */
  function renew() {
    forget(key)
    takeNewKey()
  }

  /** Whether nothing stands in the way of booking: forms that were left without an answer come first. */
  function earlierSettled(): true | Promise<boolean> {
    const left = leftForms()
    return Array.isArray(left) && !left.length ? true : settleEarlier(left)
  }

  async function settleEarlier(forms: UnansweredForm[] | Promise<UnansweredForm[]>): Promise<boolean> {
    for (const left of await forms) {
      const { code, msg, data } = await ask(giveBack(left))
      if (code < 0) return (toast(msg), false)
      const { earlier } = data
      const another =
        !earlier?.money || (await confirmed(`${nameOf(earlier)}已保存成功。现在的是另一笔吗？`, '提示', '是另一笔', false, '不是'))
      if (!another) {
        same.add(left.key)
        toast('本次没有保存')
        return false
      }
      forget(left.key)
    }
    return true
  }

  /** Keeps the screen until the reply, so that nobody misses it. */
  async function hold<Data>(call: Promise<Reply<Data>>): Promise<ApiResponse<Data>> {
    state.posted = performance.now()
    const reply = await ask(call)
    state.posted = 0
    return reply
  }

  /** Posts what the form holds now. If an earlier post turns out to have been booked, the user reads so, and `earlier` is its answer. */
  async function post<Data extends Booked>(
    book: (options: CallOptions) => Promise<Reply<Data>>,
  ): Promise<ApiResponse<Data> & { earlier?: true }> {
    const free = earlierSettled()
    if (free !== true && !(await free)) return { code: -1, msg: '', data: null as Data }
    remember({ key, charge_id: paid()?.charge_id })
    const reply = await hold(book({ key }))
    if (isLost(reply.code)) {
      state.unsure = true
      return reply
    }
    const { reason, earlier } = (reply.code < 0 && (reply.data as Refused)) || {}
    // A refusal says nothing of an older post.
    if (reply.code >= 0 || earlier || reason === 'ended') renew()
    else if (!state.unsure && !paid()) forget(key)
    if (!earlier) return reply
    await showMessage(`${nameOf(earlier)}已保存成功，之后的改动没有保存。`)
    return { code: 0, msg: '', data: earlier.data as Data, earlier: true }
  }

  /** Gives up what may have been booked; answers whether the form is free for something else, and nothing without a network. */
  async function giveUp(then: string, yes: string): Promise<boolean | undefined> {
    const { money, charge_id } = paid() ?? {}
    if (!state.unsure && !money) return true
    const fate = state.unsure ? `还不知道账单是否已保存。${then}会核对，如未保存，` : `账单还没有保存。${then}，`
    if (money && !(await confirmed(`已扫码收款￥${money}，${fate}款项将退还顾客。`, '顾客已付款', yes))) return false
    const { code, msg, data } = await ask(giveBack({ key, charge_id }))
    if (code < 0) return void toast(msg)
    renew()
    if (!data.earlier) return true
    await showMessage(`${nameOf(data.earlier)}已保存成功。`)
    booked(data.earlier.data as Booked, true)
    return false
  }

  async function leave(): Promise<boolean> {
    const free = state.posted ? undefined : await giveUp('离开后', '离开')
    if (free !== undefined) return free
    if (!(await confirmed('还不知道是否已保存。离开后，下次保存前会先核对。', '网络错误', '离开'))) return false
    takeNewKey()
    return true
  }

  function mayLeave(): true | Promise<boolean> {
    // Whoever waits that long has no network.
    if (state.posted && performance.now() - state.posted < 5000) return Promise.resolve(false)
    return state.posted || state.unsure || paid() ? leave() : true
  }

  const before = screen.mayLeave
  screen.mayLeave = () => {
    const others = before?.() ?? true
    return others === true ? mayLeave() : others.then(others => others && mayLeave())
  }

  return Object.assign(state, {
    post,
    hold,
    /** Asked before a pop-up closes, as it is before the screen is left. */
    mayLeave,
    /** Whether it is free to be paid by scan, put aside or given another amount. What the customer had paid by scan goes back. */
    free: async () => (await earlierSettled()) && (await giveUp('重新收款前', '重新收款')) === true,
    /** The customer has paid by scan: he gets his money back should the phone be switched off now. */
    paidBy: (charge_id: Id) => remember({ key, charge_id }),
  })
}
