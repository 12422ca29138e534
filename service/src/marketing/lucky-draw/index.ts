import type { LuckyDrawCalls } from '@velmora/contract/marketing/lucky-draw'
import { z } from 'zod'
import { calls } from '../../platform/http/calls'
import { id, optionalId, page, text } from '../../platform/input'
import { listDraws } from './draws'
import { addPrize, deletePrize, freeOf, newPrize, prizesOf, readPrize } from './prizes'
import { newRules, savedRules, saveRules } from './rules'

const right = 'raffleEvent'

export default calls<LuckyDrawCalls>({
  '/luckdraw/get': { right, run: savedRules },
  '/luckdraw/set': { writes: true, right, input: newRules, run: saveRules },
  '/luckdraw/prize': { right, run: async shop => ({ lists: await prizesOf(shop) }) },
  '/luckdraw/prize/info': { right, input: z.object({ id }), run: readPrize },
  '/luckdraw/prize/getProbability': { right, run: async shop => ({ probability_max: freeOf(await prizesOf(shop)) }) },
  '/luckdraw/prize/post': { writes: true, right, input: newPrize, run: addPrize },
  '/luckdraw/prize/del': { writes: true, right, input: z.object({ id }), run: deletePrize },
  '/luckdraw/join': { input: z.object({ ...page, users_id: optionalId, search: text(50) }), run: listDraws },
})
