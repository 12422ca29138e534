// Chooses who the service deals with outside: the real providers, or a tester who plays them all.
import type { Database } from '../database/database'
import type { Outside } from './index'
import { providers } from './providers'
import { sandbox } from './sandbox'

export function connectOutside(name: string, db: Database): Outside {
  if (name === 'sandbox') return sandbox(db)
  if (name === 'providers') return providers(db, process.env)
  throw new Error(`OUTSIDE is "sandbox" or "providers", not "${name}"`)
}
