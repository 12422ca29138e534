import type { Id } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { nextStep, usableCards, type CardsReply } from '@/cards/usable'
import { toast } from '@/platform/feedback'
import { useAsk, useBusy } from '@/platform/screen'
import { open } from '@/platform/stack'

const usual = (cards: CardsReply, id: Id, car_number?: string) => nextStep(usableCards(cards), id, car_number)

/** Goes on to where a member's cards pay, or says why none does. `begins` hears of it before the screen opens. */
export function useDeduction(begins = () => {}, next = usual) {
  const ask = useAsk()
  const { once } = useBusy()
  return once(async (id: Id, car_number?: string) => {
    const data = await ask.data(ApiCatalogue.usersCard({ users_id: id, page: 1, limit: 999 }))
    if (!data) return
    const step = next(data, id, car_number)
    if (step.refusal !== undefined) return toast(step.refusal, 3000)
    begins()
    open(step.path, step.params)
  })
}
