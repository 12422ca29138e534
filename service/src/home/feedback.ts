// What stores tell whoever runs the service.
import type { FeedbackCalls } from '@velmora/contract/home/feedback'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { json, text } from '../platform/input'
import type { SignedIn } from '../platform/shop'
import { app_suggestion } from './schema'

async function tellService({ tx, store: store_id, admin }: SignedIn, sent: { content: string; img: string }) {
  await tx.insert(app_suggestion).values({ ...sent, store_id, admin_id: admin.id })
  return null
}

export default calls<FeedbackCalls>({
  '/suggestion/post': {
    writes: true,
    anybody: 'everybody at the counter may',
    input: z.object({ content: text(2000, 1, '内容不能为空'), img: json(text(2000), '') }),
    run: tellService,
  },
})
