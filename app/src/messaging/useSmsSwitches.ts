import type { StoreInfo } from '@velmora/contract/home/store'
import { computed, ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import type { MenuSwitch } from '@/components/menus/menu'
import { toast } from '@/platform/feedback'
import { onShow, useAsk, useBusy } from '@/platform/screen'

type Name = 'sms_send1' | 'sms_send2' | 'consume_sms_notify'

/**
 * What members are written by SMS without anybody's doing, as rows of a menu: each is saved as it is turned, and goes back when that is refused.
 *
 *   const { info, switches } = useSmsSwitches({ consume_sms_notify: { text: '消费通知' } })
 */
export function useSmsSwitches(rows: Partial<Record<Name, { text: string; hint?: string }>>) {
  const names = Object.keys(rows) as Name[]
  const info = ref<StoreInfo>()
  const ask = useAsk()
  const { once } = useBusy()

  onShow(
    once(async () => {
      const { code, data } = await ask.patiently(() => ApiCatalogue.personalinfo())
      if (code === 0) info.value = data.info
    }),
  )

  const change = once(async (name: Name, on: boolean) => {
    const store = info.value!
    const before = store[name]
    store[name] = on ? 1 : 2
    const saved = await ask.done(ApiCatalogue.profile(Object.fromEntries(names.map(name => [name, store[name] === 1 ? 1 : 2]))))
    if (saved) toast('修改成功')
    else store[name] = before
  })

  const switches = computed(() =>
    names.map((name): MenuSwitch => ({
      ...rows[name]!,
      on: info.value && info.value[name] === 1,
      change: on => void change(name, on),
    })),
  )
  return { info, switches }
}
