import type { ProductKind } from '@velmora/contract/codes'
import { z } from 'zod'

/** 1 goods, 2 services. */
export const kind = z.coerce.number().pipe(z.literal([1, 2])) satisfies z.ZodType<ProductKind>
