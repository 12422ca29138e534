/**
 * Lets those who ask take turns: whoever asks for a thousand things at once waits for himself, and nobody for him. So many are served
 * together. The last free place is for those who have none; all others one may have, or fewer where each costs much.
 */
export function turns(size: number, each = size) {
  let free = size
  const served = new Map<unknown, number>()
  const waiting = new Map<unknown, (() => void)[]>()

  function count(who: unknown, one: 1 | -1) {
    free -= one
    const now = (served.get(who) ?? 0) + one
    if (now) served.set(who, now)
    else served.delete(who)
  }

  /** Whoever has been let in stands behind all others again. */
  function letIn() {
    for (const [who, queue] of waiting) {
      if (!free) return
      const has = served.get(who) ?? 0
      if (has >= each || (has && free === 1)) continue
      count(who, 1)
      waiting.delete(who)
      queue.shift()!()
      if (queue.length) waiting.set(who, queue)
    }
  }

  return async <T>(who: unknown, run: () => Promise<T>): Promise<T> => {
    await new Promise<void>(resolve => {
      const queue = waiting.get(who)
      if (queue) queue.push(resolve)
      else waiting.set(who, [resolve])
      letIn()
    })
    try {
      return await run()
    } finally {
      count(who, -1)
      letIn()
    }
  }
}
