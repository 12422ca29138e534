// Offers and rebates of the demo shop: over, under way, and still to be switched on. Its members have had their part of what they spent.
import { timeText } from '../../platform/dates'
import { daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'

/** From how many days ago until when, and whether it is on. */
type Offer = [terms: object, from: number, to: number, on: boolean]

// oxfmt-ignore
const offers: Record<'/full/minus/post' | '/consume/post', Offer[]> = {
  '/full/minus/post': [
    [{ full: '200',  minus: '15' }, 45,  31, true],
    [{ full: '1000', minus: '80' }, 6,  -24, true],
    [{ full: '300',  minus: '20' }, -9, -16, false],
  ],
  '/consume/post': [
    [{ full: '300',  give: '3' },   45,  31, true],
    [{ full: '500',  give: '5' },   6,  -24, true],
    [{ full: '1000', give: '8' },   -9, -16, false],
  ],
}

export async function fillOffers(call: DemoCall, inside: DemoInside) {
  const now = await inside(async shop => shop.now())
  const at = (days: number) => timeText(daysAgo(now, days, 10 * 60))
  for (const path of Object.keys(offers) as (keyof typeof offers)[])
    for (const [terms, from, to, on] of offers[path])
      await call(path, { ...terms, start_time: at(from), end_time: at(to), status: on ? 1 : 2 })
  await call('/bully/set', { content: 'https://video.example/yuerong-spa' })
}
