import type { Statistics, StatisticsQuery } from '@velmora/contract/reports/statistics'
import { ApiCatalogue } from '@/api/catalogue'
import type { Reply } from '@/platform/screen'

/** One of the service's statistics, with the reply that belongs to its type. */
export const statistics = <Type extends keyof Statistics>(type: Type, query: Omit<StatisticsQuery, 'type'> = {}) =>
  ApiCatalogue.tongji({ type, ...query }) as Promise<Reply<Statistics[Type]>>
