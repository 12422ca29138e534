import { computed, type ComputedRef } from 'vue'

/**
 * The answer for each thing that is asked about. Whoever shows one is drawn anew when his own changes, not with every other:
 * a list of some hundred rows would keep the finger waiting.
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
