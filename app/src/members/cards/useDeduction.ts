import type { Id } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { nextStep, usableCards } from '@/cards/usable'
import { toast } from '@/platform/feedback'
import { useAsk, useBusy } from '@/platform/screen'
import { open } from '@/platform/stack'

/** Goes on to where a member's cards pay, or says why none does. `begins` hears of it before the screen opens. */
export function useDeduction(begins = () => {}) {
  const ask = useAsk()
  const { once } = useBusy()
  return once(async (id: Id, car_number?: string) => {
    const data = await ask.data(ApiCatalogue.usersCard({ users_id: id, page: 1, limit: 999 }))
    if (!data) return
    const step = nextStep(usableCards(data), id, car_number)
    if (step.refusal !== undefined) return toast(step.refusal, 3000)
    begins()
    open(step.path, step.params)
  })
}
