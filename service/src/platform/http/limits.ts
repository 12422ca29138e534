import { eq, sql } from 'drizzle-orm'
import { attempts } from '../schema'
import { refuse, type Desk, type Steps } from '../shop'

const minute = 60_000

/** Counts a try, in a transaction of its own so that a refusal keeps it, and refuses the one too many. */
export async function limit(steps: Steps<Desk>, key: string, most: number, minutes: number) {
  const count = await steps.transact(async ({ tx, now }) => {
    const until = new Date(now().getTime() + minutes * minute)
    const over = sql`${attempts.until} <= ${now().toISOString()}::timestamptz`
    const [row] = await tx
      .insert(attempts)
      .values({ key, count: 1, until })
      .onConflictDoUpdate({
        target: attempts.key,
        set: {
          count: sql`case when ${over} then 1 else ${attempts.count} + 1 end`,
          until: sql`case when ${over} then excluded.until else ${attempts.until} end`,
        },
      })
      .returning({ count: attempts.count })
    return row!.count
  })
  if (count > most) refuse('操作过于频繁，请稍后再试')
}

/** Starts counting anew, after a success. */
export async function forgive(steps: Steps<Desk>, key: string) {
  await steps.transact(({ tx }) => tx.delete(attempts).where(eq(attempts.key, key)))
}
