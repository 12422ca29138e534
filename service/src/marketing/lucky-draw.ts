import type { LuckyDrawCalls } from '@velmora/contract/marketing/lucky-draw'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { page } from '../platform/input'

/** Stores hold no draws yet: nobody has won anything. */
export default calls<LuckyDrawCalls>({
  '/luckdraw/join': { input: z.object(page), run: (_, { page = 1 }) => ({ list: [], total: 0, current_page: page }) },
})
