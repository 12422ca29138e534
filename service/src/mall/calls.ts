import type { MallCalls } from '@velmora/contract/mall'
import { z } from 'zod'
import { calls } from '../platform/calls'
import { optionalId, page, text } from '../platform/input'
import { supplierGoods } from './supplier'

export default calls<MallCalls>({
  '/supplierIndex/goodsList': { input: z.object({ category_id: optionalId, keyword: text(100), page: page.page }), run: supplierGoods },
})
