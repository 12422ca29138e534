// Where garments hang.
import type { Id } from '@velmora/contract/wire'
import { and, eq, inArray, sql } from 'drizzle-orm'
import { notFound, refuse, type Shop } from '../platform/shop'
import { clothes_garment, clothes_hanger, clothes_stand } from './schema'

export const hangerName = sql<string>`${clothes_stand.name} || '-' || ${clothes_hanger.number}`
/** No rack has lost it meanwhile. */
const onRack = sql<boolean>`${clothes_stand.deleted_at} is null and ${clothes_hanger.number} between ${clothes_stand.start} and ${clothes_stand.end}`

/** Hangs up what has a hanger that is free, and answers the others. Whoever takes one waits for those who look at it now. */
export async function hang({ tx, store }: Shop, garments: { id: Id; hanger: Id }[]): Promise<string[]> {
  if (!garments.length) return []
  const hangers = await tx
    .select({ id: clothes_hanger.id, name: hangerName, there: onRack })
    .from(clothes_hanger)
    .innerJoin(clothes_stand, eq(clothes_stand.id, clothes_hanger.stand_id))
    .where(
      and(
        eq(clothes_stand.store_id, store),
        inArray(
          clothes_hanger.id,
          garments.map(({ hanger }) => hanger),
        ),
      ),
    )
    .orderBy(clothes_hanger.id)
    .for('no key update', { of: clothes_hanger })
  const taken: string[] = []
  for (const { id, hanger } of garments) {
    const known = hangers.find(one => one.id === hanger) ?? refuse(notFound)
    const [other] = await tx
      .select({ id: clothes_garment.id })
      .from(clothes_garment)
      .where(and(eq(clothes_garment.hanger_id, hanger), eq(clothes_garment.status, 0)))
    if (!known.there || (other && other.id !== id)) taken.push(known.name)
    else await tx.update(clothes_garment).set({ hanger_id: hanger }).where(eq(clothes_garment.id, id))
  }
  return taken
}
