import { isLost, type ApiResponse } from '@velmora/contract/wire'
import { reactive, ref } from 'vue'
import { newKey, sendAgain, type CallOptions, type Reply } from '@/api/http'
import { confirmed } from '@/platform/dialogs'
import { toast } from '@/platform/feedback'
import { thisScreen, useAsk } from '@/platform/screen'

/**
 * Books what nobody has to pay now, once however often it is sent. After a lost reply `send` asks for the same again, so that nothing of it may be changed meanwhile.
 *
 *   const booking = useBooking()
 *   const reply = await booking.send(options => ApiCatalogue.MultiConsumetimesCard(batch, options))
 *   if (!reply) return
 */
export function useBooking() {
  const ask = useAsk()
  const key = newKey()
  /** From the post until its refusal; once it is booked, until the screen closes. */
  const busy = ref(false)
  /** Nobody knows whether it was booked. */
  const unsure = ref(false)

  /** What the service says of it; nothing while it has not said anything. */
  async function send<Booked>(book: (options: CallOptions) => Promise<Reply<Booked>>): Promise<ApiResponse<Booked> | undefined> {
    if (busy.value) return
    busy.value = true
    const reply = await ask((sendAgain(key) as Promise<Reply<Booked>> | undefined) ?? book({ key }))
    busy.value = reply.code >= 0
    unsure.value = isLost(reply.code)
    if (!unsure.value) return reply
    toast(reply.msg)
  }

  thisScreen().mayLeave = () => {
    if (busy.value) return Promise.resolve(false)
    return !unsure.value || confirmed('还不知道是否已扣卡。离开后请先核对消费记录，以免重复扣卡。', '网络错误', '离开')
  }

  return reactive({ busy, unsure, send })
}
