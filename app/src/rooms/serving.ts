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

interface ServedLine {
  product_id: Id
  number: number
  staffs: Serving[]
}

export function useTechnicians(page: OnStack & { select: Chosen }) {
  const ask = useAsk()

  /** Nobody who is there already can be chosen again. Those who are busy with `order` can. */
  function choose(there: Serving[], then: Chosen, order?: Id) {
    page.select = then
    pick(page, '/pages/tabbar/home/Roomandtableconsumption/staffSort/staffSort', {
      type: 'select',
      staffs: there.map(({ staff_id }) => staff_id).join(','),
      order_id: order,
    })
  }

  return {
    choose,
    /** For a line of a running order, or of one that is still to be opened. */
    chooseFor({ product_id, number, staffs }: ServedLine, order_id: Id | undefined, then: Chosen) {
      /** Keeps him for the line. Another room may have been quicker: then that is said, and he is not to be added. */
      const keep = ({ id }: StaffChoice) =>
        ask.done(StaffQueueApi.staffSelect({ staffs: jsonText([{ id, products: [{ id: product_id, num: number }] }]), order_id }))
      choose(staffs, async choice => (await keep(choice)) && then(choice), order_id)
    },
  }
}

export const servingOf = ({ staff_id, is_zd }: Serving): Serving => ({ staff_id, is_zd })
