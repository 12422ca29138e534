import { back, relaunch } from '@/platform/stack'

/** Ends a checkout that prints no receipt: 1 goes home, 99 back this many screens. */
export function bucklepop(type: number, steps = 0) {
  if (type === 99 && steps > 0) back(steps)
  else if (type === 1 || type === 99) relaunch('/pages/tabbar/home/index')
}
