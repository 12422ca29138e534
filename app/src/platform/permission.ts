import { hideMobile } from '@velmora/contract/members/profile'
import type { Right } from '@velmora/contract/rights'
import { storage } from '@/platform/storage'

export const isAdmin = () => !!Number(storage.get('is_admin'))

/** Whether he was one when he signed in, whatever store he has switched to. */
export const signedInAsAdmin = () => !!Number(storage.get('admin'))

/** 999 for an administrator, else the right's position among those granted, -1 when it is not. */
export function allMenu(right: Right): number {
  if (isAdmin()) return 999
  return (storage.get('menusRouter') || []).indexOf(right)
}

export const may = (right: Right) => allMenu(right) !== -1

/** What goods cost the shop, as this user may know it; undefined while nobody does. */
export const shownCost = (cost: string | null | undefined) => (may('seeProductCost') ? (cost ?? undefined) : '***')

/** A phone number with its middle hidden; anything else as it is. */
export const mobile = (number: string | null | undefined): string => hideMobile(number ?? '')

/** The number as this user may see it. */
export const shownMobile = (number: string | null | undefined) => (may('mobile') ? (number ?? '') : mobile(number))
