import { computed, type ComputedRef } from 'vue'

/**
 * Keeps the answer for each thing that is asked about. A row that shows one is drawn again only when its own answer changes:
 * else a list of some hundred rows would react slowly.
 */
export function remembered<Asked, Answer>(keyOf: (asked: Asked) => unknown, answer: (asked: Asked) => Answer) {
  const known = new Map<unknown, ComputedRef<Answer>>()
  return (asked: Asked): Answer => {
    const key = keyOf(asked)
    if (!known.has(key))
      known.set(
        key,
        computed(() => answer(asked)),
      )
    return known.get(key)!.value
  }
}
