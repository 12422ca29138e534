import { minute, second } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { eq, inArray, like, or, sql } from 'drizzle-orm'
import type { Tx } from '../database/database'
import { dateText } from '../dates'
import { attempts } from '../schema'
import { refuse, type Desk, type Steps } from '../shop'

/** Counts a try, in a transaction of its own so that a refusal keeps it, and refuses the one too many: it may say how many seconds are left. */
export async function limit(
  steps: Steps<Desk>,
  key: string,
  most: number,
  minutes: number,
  refusal: string | ((seconds: number) => string) = '操作过于频繁，请稍后再试',
) {
  const { count, until } = await steps.transact(async ({ tx, now }) => {
    const until = new Date(now().getTime() + minutes * minute)
    // Or counted by a clock that was ahead.
    const expired = sql`(${attempts.until} <= ${now().toISOString()}::timestamptz or ${attempts.until} > excluded.until + interval '1 minute')`
    const [row] = await tx
      .insert(attempts)
      .values({ key, count: 1, until })
      .onConflictDoUpdate({
        target: attempts.key,
        set: {
          count: sql`case when ${expired} then 1 else ${attempts.count} + 1 end`,
          until: sql`case when ${expired} then excluded.until else ${attempts.until} end`,
        },
      })
      .returning({ count: attempts.count, until: attempts.until })
    return row!
  })
  if (count > most) refuse(typeof refusal === 'string' ? refusal : refusal(Math.ceil((until.getTime() - steps.now().getTime()) / second)))
}

interface Guard {
  /** Tries from one address, and from everywhere. */
  each: number
  all: number
  minutes: number
  refusal?: string
}

const keyOf = (address: string, what: string) => `${address} ${what}`

/** What counts as one address: an IPv6 line has 2^64 of them. */
export function lineOf(address: string): string {
  if (address.includes('.')) return address.replace(/.*:/, '')
  const [head = [], tail = []] = address.split('::').map(part => part.split(':').filter(Boolean))
  const zeros = Array.from({ length: 8 - head.length - tail.length }, () => '0')
  return [...head, ...zeros, ...tail].slice(0, 4).join(':')
}

/** Runs a test of what can be guessed. Whoever guesses too often shuts out his own address and nobody else; a success starts anew. */
export async function guarded<T>(
  steps: Steps<Desk>,
  what: string,
  { each, all, minutes, refusal }: Guard,
  test: () => Promise<T>,
): Promise<T> {
  await limit(steps, keyOf(steps.address, what), each, minutes, refusal)
  await limit(steps, what, all, minutes, refusal)
  const result = await test()
  await forgive(steps, what)
  return result
}

/** Counts the failed tries of an address, whatever they were about. */
export async function amongFailures<T>(
  steps: Steps<Desk>,
  what: string,
  most: number,
  minutes: number,
  test: () => Promise<T>,
): Promise<T> {
  const key = keyOf(steps.address, what)
  // Counted before it fails: many may be on their way at once.
  await limit(steps, key, most, minutes)
  const result = await test()
  await steps.transact(({ tx }) =>
    tx
      .update(attempts)
      .set({ count: sql`${attempts.count} - 1` })
      .where(eq(attempts.key, key)),
  )
  return result
}

/** More than the largest chain sells; a script that went on would fill the disk, and nobody could sell. */
const mostOfDay = 2 * 2 ** 30
/** What rows and their indexes take beside what was sent. */
const eachCall = 2000
let today = ''
const written = new Map<Id, number>()

/** Counts what a chain sends to be kept, on this machine. */
export function limitWriting(chain: Id, bytes: number, now: Date) {
  const date = dateText(now)
  if (date !== today) written.clear()
  today = date
  const total = (written.get(chain) ?? 0) + eachCall + bytes
  if (total > mostOfDay) refuse('今天保存的内容过多，请明天再试')
  written.set(chain, total)
}

/** Forgets all tries, from whatever address. */
export async function forgiveAll(tx: Tx, what: string) {
  await tx.delete(attempts).where(or(eq(attempts.key, what), like(attempts.key, `% ${what}`)))
}

/** Forgets those of the caller's address, and how many all addresses have made together. */
export async function forgive(steps: Steps<Desk>, what: string) {
  await steps.transact(({ tx }) => tx.delete(attempts).where(inArray(attempts.key, [what, keyOf(steps.address, what)])))
}
