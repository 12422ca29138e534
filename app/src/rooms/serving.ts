// Asks whose turn it is, for a screen that has something to be served.
import type { Serving } from '@velmora/contract/rooms/orders'
import type { QueuedStaff } from '@velmora/contract/rooms/queue'
import { jsonText, type Id } from '@velmora/contract/wire'
import { StaffQueueApi } from '@/api/catalogue'
import { pick, useAsk, type OnStack } from '@/platform/screen'

/** A technician as the queue hands him over. */
export interface StaffChoice extends Serving, Omit<QueuedStaff, 'busy_time'> {
  staff_name: string
  commission: { job: { name: string }; name: string; money: number }
}

type Chosen = (choice: StaffChoice) => unknown

/**
 *   const page = useScreen({ …, select: noChoice })
 *   const technicians = useTechnicians(page)
 *   technicians.choose(line.staffs, choice => …)
 */
export const noChoice: Chosen = () => {}

export function useTechnicians(page: OnStack & { select: Chosen }) {
  const ask = useAsk()
  return {
    /** Nobody who is there already can be chosen again. */
    choose(there: Serving[], then: Chosen) {
      page.select = then
      pick(page, '/pages/tabbar/home/Roomandtableconsumption/staffSort/staffSort', {
        type: 'select',
        staffs: there.map(({ staff_id }) => staff_id).join(','),
      })
    },
    /** Keeps him for a line. Another room may have been quicker: then that is said, and he is not to be added. */
    keep: ({ id }: StaffChoice, line: { product_id: Id; number: number }) =>
      ask.done(StaffQueueApi.staffSelect({ staffs: jsonText([{ id, products: [{ id: line.product_id, num: line.number }] }]) })),
  }
}

export const servingOf = ({ staff_id, is_zd }: Serving): Serving => ({ staff_id, is_zd })
