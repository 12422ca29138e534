import { toast } from '@/platform/feedback'
import { useTimers } from '@/platform/screen'
import { bucklepop } from '@/sales/pay/bucklepop'

/** Ends a checkout whose bill has been booked. */
export function useFinishSale() {
  const { after } = useTimers()
  return () => {
    toast('消费成功', 1500)
    after(1500, () => bucklepop(1))
  }
}
