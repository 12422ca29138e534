import type { Right } from '@velmora/contract/rights'
import { storage } from '@/platform/storage'

/** 999 for an administrator, else the right's position among those granted, -1 when it is not. */
export function allMenu(right: Right): number {
  if (Number(storage.get('is_admin'))) return 999
  return (storage.get('menusRouter') || []).indexOf(right)
}

export const may = (right: Right) => allMenu(right) !== -1

/** A phone number with its middle hidden; anything else as it is. */
export function mobile(number: string | null | undefined): string {
  return (number ?? '').replace(/(\d{3})\d{4}(\d{4})/, '$1****$2')
}

/** The number as this user may see it. */
export const shownMobile = (number: string | null | undefined) => (may('mobile') ? (number ?? '') : mobile(number))
