import type { MallOrderCalls } from '@velmora/contract/mall/orders'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { id, page } from '../platform/input'
import { refuse, unknown } from '../platform/shop'

/** The online mall has not opened: nobody has ordered anything. */
export default calls<MallOrderCalls>({
  '/users/order': { input: z.object(page), run: (_, { page = 1 }) => ({ list: [], total: 0, current_page: page }) },
  '/users/order/info': { input: z.object({ id }), run: () => refuse(unknown) },
})
