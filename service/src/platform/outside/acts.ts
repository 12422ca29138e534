import type { Id } from '@velmora/contract/wire'
import type { ZodType } from 'zod'
import type { Desk } from '../shop'

/** A store as customers, the platform and providers find it: nobody has signed in. */
export interface Outsider extends Desk {
  store: Id
  admin: { id: null }
}

/** Something that they do there. Testers do it on the sandbox page, through the very function that a real one would reach. */
export interface Act {
  who: string
  what: string
  /** The form: each field with what stands beside it. */
  fields: Record<string, string>
  input: ZodType
  run(outsider: Outsider, sent: never): Promise<unknown>
}

export const act = <Sent>(
  about: Omit<Act, 'input' | 'run'> & { input: ZodType<Sent>; run(outsider: Outsider, sent: Sent): Promise<unknown> },
): Act => about as Act
