// A menu is a table: what it says, what one must be allowed, where it leads. Everybody sees all of it; a tap that is not allowed says so.
import type { Right } from '@velmora/contract/rights'
import { onMounted, type Component } from 'vue'
import { Toast } from '@/platform/feedback'
import { fetchAhead } from '@/platform/pageFiles'
import type { PagePath } from '@/platform/pages'
import { may } from '@/platform/permission'
import { open, type Params } from '@/platform/stack'

export interface MenuEntry {
  text: string
  icon?: Component
  /** In grey, at the end of the row. */
  hint?: string
  /** In grey, below the text. */
  note?: string
  badge?: number
  /** The right that it needs, or a test of its own. */
  needs?: Right | (() => boolean)
  /** Where it leads, or what it does. */
  to: PagePath | (() => void)
  params?: Params
}

export interface MenuSwitch {
  text: string
  icon?: Component
  hint?: string
  /** Unknown until it has been read: it cannot be turned before. */
  on: boolean | undefined
  change: (on: boolean) => void
}

export function openEntry({ needs, to, params }: Pick<MenuEntry, 'needs' | 'to' | 'params'>) {
  if (needs && !(typeof needs === 'string' ? may(needs) : needs())) return Toast()
  if (typeof to === 'string') open(to, params)
  else to()
}

/** Has the screens ready to which a menu leads. */
export function readyFor(entries: (MenuEntry | MenuSwitch)[]) {
  onMounted(() => fetchAhead(entries.flatMap(entry => ('to' in entry && typeof entry.to === 'string' ? entry.to : []))))
}
