// Chooses who the service deals with outside: the real providers, or a tester who plays them all.
import { isNotNull } from 'drizzle-orm'
import type { Database } from '../database/database'
import type { Outside } from './index'
import { providers } from './providers'
import { sandbox } from './sandbox'
import { payment } from './schema'

export function connectOutside(name: string, db: Database): Outside {
  if (!name || name === 'sandbox') return sandbox(db)
  if (name === 'providers') return providers(db, process.env)
  throw new Error(`OUTSIDE is "sandbox" or "providers", not "${name}"`)
}

/** No backup holds the settings: without them, on another machine, customers would pay nothing, and have nothing back. */
export async function checkSandbox(db: Database) {
  if (await db.$count(payment, isNotNull(payment.number)))
    throw new Error('it has taken real money. Set OUTSIDE=providers, or OUTSIDE=sandbox for a copy in which payments are only played')
}
