// What the shop is told at once: payments are spoken, other messages have a sound, and a tap opens what they are about.
import { Capacitor } from '@capacitor/core'
import type { PushMessage } from '@velmora/contract/account/push'
import { ConsumptionRecordType } from '@velmora/contract/codes'
import { closeNotify, showNotify } from 'vant'
import 'vant/es/notify/style/index'
import { PushApi } from '@/api/catalogue'
import { followEvents, stopEvents } from '@/api/events'
import { openRecord } from '@/components/lists/openRecord'
import { toast } from '@/platform/feedback'
import { pushId, pushListeners } from '@/platform/phone/push'
import { onStackChange, open, topScreen } from '@/platform/stack'
import { clipsOf, speak } from './announcement'

export function addPushReceiveListener() {
  pushListeners.received = message => {
    speak(clipsOf(message))
    const screen = topScreen()
    // Nobody is to be told that a time is free which has just been booked.
    if (message.event === 'subscribe' && screen?.path.includes('/BookingManagement/')) for (const run of screen.onShow) run()
  }
}

export function addPushOpenListener() {
  pushListeners.opened = openMessage
}

export function openMessage({ event, data }: PushMessage) {
  if (event === 'subscribe') open('/pages/tabbar/home/BookingManagement/Appointmentdetails', { id: data.id, addType: 1 })
  if (event === 'wechat_order')
    open('/pages/tabbar/home/MicroMall/orderDetails', { id: data.id, index: 0, type: data.status === 1 ? 0 : 222 })
  if (event === 'scanPay') {
    const { id, type, record_type = type === 'card' ? ConsumptionRecordType.counts : ConsumptionRecordType.paid } = data
    openRecord({ id, type: record_type }, { index: 0 })
  }
}

/** Makes messages of the current store come to this phone. */
export async function getRegistrationID() {
  addPushReceiveListener()
  addPushOpenListener()
  const jpush_id = await pushId()
  if (!jpush_id) return followEvents(showMessage)
  stopEvents()
  const reply = await PushApi.setJPushId({ jpush_id })
  if (reply && reply.data.code !== 0) toast(reply.data.msg)
  if (Capacitor.getPlatform() !== 'android') void PushApi.resetBadge()
}

/** It stands in a list as well: whoever goes on to the next screen taps what lies there. */
let listed = false
onStackChange(() => listed && closeNotify())

/** Stands in for the phone's own notice. */
export function showMessage(message: PushMessage & { text: string }) {
  pushListeners.received?.(message)
  const onClick = () => {
    closeNotify()
    pushListeners.opened?.(message)
  }
  listed = message.event !== 'unheard'
  showNotify({ type: 'primary', message: message.text, duration: 6000, onClick })
}
