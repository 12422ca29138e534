import { IndustryId, retailTrades } from '@velmora/contract/codes'
import { storage } from './storage'

/** Whether the current store is of one of these trades. */
export const isTrade = (...trades: IndustryId[]) => trades.some(trade => trade === Number(storage.get('industry_id')))

export const isRetail = () => retailTrades.includes(Number(storage.get('industry_id')))

/** These trades count the units of a bill that are alike. */
export const countsAlike = () => isTrade(IndustryId.bathing, IndustryId.drinks)
