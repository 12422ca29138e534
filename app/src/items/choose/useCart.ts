import { asMoney, sum } from '@velmora/contract/money'
import type { Money } from '@velmora/contract/wire'
import { computed, reactive, ref, type Ref } from 'vue'
import { remembered } from '@/platform/remembered'
import type { Variant } from './variants'

export interface CartLine extends Variant {
  /** As it was typed. */
  number: number | string
}

const numberOf = ({ number }: Pick<CartLine, 'number'>) => Number(number) || 0

export const countOf = (lines: Pick<CartLine, 'number'>[]): number => sum(lines.map(numberOf)).toNumber()
export const totalOf = (lines: { price: Money | number; number: number | string }[]): Money =>
  asMoney(sum(lines.map(line => sum([line.price || 0]).times(numberOf(line)))))

/** Lines of one unit each and what is left of it, for stores that serve and reward them one by one. */
export const unitByUnit = <Line extends Pick<CartLine, 'number'>>(lines: Line[]): Line[] =>
  lines.flatMap(line =>
    Array.from({ length: Math.ceil(numberOf(line)) }, (_, place) => ({
      ...line,
      number: Math.min(1, sum([numberOf(line), -place]).toNumber()),
    })),
  )

/** What is to be sold. There is one line for each variant. */
export function useCart() {
  const lines = ref([]) as Ref<CartLine[]>

  /** An item that was added without labels takes over those that are chosen for it later. */
  function find({ id, addon_id = '' }: Variant) {
    const same = lines.value.filter(line => line.id === id)
    return same.find(line => (line.addon_id ?? '') === addon_id) ?? same.find(line => !line.addon_id)
  }

  const units = remembered(
    ({ id, addon_id = '' }: Variant) => `${id} ${addon_id}`,
    variant => find(variant)?.number ?? 0,
  )

  /** Nothing, or what is no number, takes the line out. */
  function set(variant: Variant, number: number | string) {
    const line = find(variant)
    if (!(Number(number) > 0)) lines.value = lines.value.filter(other => other !== line)
    else if (line) Object.assign(line, variant, { number })
    else lines.value.push({ ...variant, number })
  }

  return reactive({
    /** In the order in which they were first added. */
    lines,
    count: computed(() => countOf(lines.value)),
    total: computed(() => totalOf(lines.value)),
    /** How many of a variant, and of an item in all its variants. */
    units,
    unitsOf: remembered(
      (uuid: string) => uuid,
      uuid => countOf(lines.value.filter(line => line.uuid === uuid)),
    ),
    set,
    add: (variant: Variant) => set(variant, countOf([{ number: units(variant) }, { number: 1 }])),
    clear: () => void (lines.value = []),
  })
}

export type Cart = ReturnType<typeof useCart>
