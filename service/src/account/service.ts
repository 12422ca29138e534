// What the service says of itself.
import { readFileSync } from 'node:fs'
import type { ServiceCalls } from '@velmora/contract/account/service'
import { edition } from '@velmora/contract/edition'
import { z } from 'zod'
import { calls } from '../platform/http/calls'

const read = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8')

/** What users agree to, as HTML. */
const agreement = { agreement: read('agreement.html'), privacy: read('privacy.html') }

export default calls<ServiceCalls>({
  '/agreement': {
    open: true,
    input: z.object({ key: z.enum(['agreement', 'privacy']) }),
    run: (_, { key }) => ({ content: agreement[key] }),
  },
  'GET /edition': { open: true, run: () => edition },
  'GET /datetime': { open: true, run: ({ now }) => ({ timestamp: Math.floor(now().getTime() / 1000) }) },
})
