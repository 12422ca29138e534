import type { CarOrder } from '@velmora/contract/cars/orders'
import type { Id, RefusalReason } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { newKey } from '@/api/http'
import { changed } from '@/components/forms/changed'
import { confirmed } from '@/platform/dialogs'
import { toast } from '@/platform/feedback'
import { networkError } from '@/platform/phone/network'
import { onShow, thisScreen, useAsk, useTimers } from '@/platform/screen'
import { topScreen } from '@/platform/stack'
import { mergeOrder, sentOrder, type OrderDraft, type SentOrder } from './order'

/** Saves what is changed of a stored order: one save after the other, each with nothing but the changes. */
export function useSavedOrder(id: Id, draft: OrderDraft) {
  const screen = thisScreen()
  const ask = useAsk()
  const { after } = useTimers()
  let savedOrder: SentOrder | undefined
  let revision = 0
  let lastSave = Promise.resolve(true)

  const changes = () => changed(sentOrder(draft), savedOrder)
  const isSaved = () => !savedOrder || !Object.keys(changes()).length

  function mergeLatest(order: CarOrder) {
    savedOrder = mergeOrder(draft, order, savedOrder)
    revision = order.revision
  }

  async function send(): Promise<boolean> {
    if (isSaved()) return true
    const now = sentOrder(draft)
    const sent = { id, revision, ...changes() }
    const key = newKey()
    let tries = 0
    const { code, msg, data } = await ask.patiently(() => {
      if (tries++ === 1) toast(networkError)
      return ApiCatalogue.carcreate(sent, { key })
    })
    if (code < 0) return (data as { reason?: RefusalReason } | null)?.reason === 'edited' ? readAgain() : (toast(msg), false)
    savedOrder = now
    revision = data.revision
    return true
  }

  /** Somebody else has saved it since. On a screen above, nobody would know what he is asked: it is asked when this one is seen again. */
  async function readAgain(): Promise<boolean> {
    if (topScreen() !== screen) return false
    const text = '该订单刚被其他人修改。重新加载后继续保存，双方都改过的内容以对方的为准。'
    return (await confirmed(text, '提示', '重新加载')) && (await read()) && send()
  }

  async function read(): Promise<boolean> {
    const order = await ask.data(ApiCatalogue.carcdetail({ id }))
    if (order) mergeLatest(order)
    return !!order
  }

  /** Answers whether everything is saved. */
  const save = () => (lastSave = lastSave.then(send))

  // Others go on with it meanwhile, and the checkout may have deleted it.
  onShow(() => {
    if (savedOrder) lastSave = save().then(saved => saved && read())
  })

  const before = screen.mayLeave
  screen.mayLeave = () => {
    if (isSaved()) return before?.() ?? true
    const timeout = new Promise<boolean>(resolve => void after(3000, () => resolve(false)))
    return Promise.race([save(), timeout]).then(saved => saved || confirmed('修改还没有保存，确定离开？', '提示', '离开'))
  }

  return { mergeLatest, save }
}
