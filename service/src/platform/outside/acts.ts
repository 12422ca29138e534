import type { ZodType } from 'zod'
import type { Shop } from '../shop'

/** Something that customers, the platform and providers do in a store. Testers do it on the sandbox page, through the very function that a real one would reach. */
export interface Act {
  who: string
  what: string
  /** The form: each field with what stands beside it. */
  fields: Record<string, string>
  input: ZodType
  run(shop: Shop, sent: never): Promise<unknown>
}

export const act = <Sent>(
  definition: Omit<Act, 'input' | 'run'> & { input: ZodType<Sent>; run(shop: Shop, sent: Sent): Promise<unknown> },
): Act => definition as Act
