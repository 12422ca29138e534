// What a laundry notes of each garment, and how it travels.
import type { ProductKind } from '@velmora/contract/codes'
import type { GarmentAddon, LaundryGarment, QuotedGarment, SentGarment } from '@velmora/contract/laundry/orders'
import type { LaundryAddon } from '@velmora/contract/laundry/settings'
import { asMoney, Decimal, sum } from '@velmora/contract/money'
import type { Id, Money } from '@velmora/contract/wire'

/** A line of the cart in which clothes were taken in. */
export interface IntakeLine {
  product_id: Id
  name: string
  type?: ProductKind
  attr_name: string
  image: string
  price: Money
  old_price: Money
  number: number
  /** Of the catalogue: what they cost is in the price. */
  labels?: Id[]
  remark?: string
}

/** A garment while the checkout is open. Effects, demands and accessories are names of their lists. */
export interface Garment extends Omit<SentGarment, 'result' | 'demand' | 'attach'> {
  name: string
  type?: ProductKind
  attr_name: string
  image: string
  price: Money
  old_price: Money
  addons: GarmentAddon[]
  stand_name: string
  result: string[]
  demand: string[]
  attach: string[]
  quoted?: QuotedGarment
}

const emptyNotes = { brand: '', color: '', size: '', damage: '', damageimage: '', remark: '', stand_number: '' as const, stand_name: '' }
const names = (text: string) => text.split(' ').filter(Boolean)

/** One garment for each unit. `noted` are those of before: the first shirt keeps what was noted of the first shirt. */
export function newGarments(lines: IntakeLine[], noted: Garment[] = []): Garment[] {
  const rest = [...noted]
  return lines.flatMap(({ number, ...line }) =>
    Array.from({ length: number }, () => {
      const place = rest.findIndex(one => one.product_id === line.product_id && String(one.labels ?? '') === String(line.labels ?? ''))
      const known = rest.splice(place, place < 0 ? 0 : 1)[0]
      if (known) return { ...known, price: known.typed ? known.price : line.price, quoted: undefined }
      return { ...emptyNotes, ...line, addons: [], result: [], demand: [], attach: [] }
    }),
  )
}

export const fromOrder = (garments: LaundryGarment[]): Garment[] =>
  garments.map(({ product_name, images, stand_number_text, result, demand, attach, number: _, ...garment }) => ({
    ...garment,
    name: product_name,
    image: images,
    stand_name: stand_number_text,
    result: names(result),
    demand: names(demand),
    attach: names(attach),
  }))

/** As the service wants them. */
export const sentGarments = (garments: Garment[]): SentGarment[] =>
  garments.map(({ id, product_id, labels, price, typed = 0, addons, stand_number, ...notes }) => {
    const { brand, color, size, damage, damageimage, remark, result, demand, attach } = notes
    return {
      id,
      product_id,
      labels,
      price,
      typed,
      addons,
      stand_number,
      brand,
      color,
      size,
      damage,
      damageimage,
      remark,
      result: result.join(' '),
      demand: demand.join(' '),
      attach: attach.join(' '),
    }
  })

/** What can come on top of the washing. What was agreed on stays, at its price, though the laundry may not offer it any more. */
export const addonChoices = (offered: LaundryAddon[], agreed: GarmentAddon[]): LaundryAddon[] => [
  ...offered.map(one => ({ ...one, ...agreed.find(({ id }) => id === one.id) })),
  ...agreed.filter(({ id }) => !offered.some(one => one.id === id)).map(one => ({ ...one, no: '' })),
]

/** What comes on top of the washing. */
export const surcharge = (addons: GarmentAddon[]): Money => asMoney(sum(addons.map(({ price }) => price)))
export const priceWithAddons = (price: Money, addons: GarmentAddon[]): Money => asMoney(new Decimal(price).plus(surcharge(addons)))
