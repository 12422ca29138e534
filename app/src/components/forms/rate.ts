import { Decimal } from '@velmora/contract/money'
import { confirmed } from '@/platform/dialogs'

/** Many write 80 % as "0.8", where 8 is asked for: customers would pay next to nothing. */
export function meantRates(...rates: (string | number)[]): boolean | Promise<boolean> {
  const low = rates.map(Number).find(rate => rate > 0 && rate < 1)
  return !low || confirmed(`${low}折即只收原价的${new Decimal(low).times(10)}%，是否确定`)
}
