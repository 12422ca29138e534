// What the stores of a chain share: one switch takes others along.
import type { Flag } from '@velmora/contract/wire'

export interface Sharing {
  users_switch: Flag
  product_switch: Flag
  card_switch: Flag
  commission_switch: Flag
}

type Switch = keyof Sharing

export const sharingNames: Record<Switch, string> = {
  users_switch: '跨店扣卡',
  product_switch: '项目商品互通',
  card_switch: '卡项设置互通',
  commission_switch: '提成设置互通',
}

/** What a store has of the others while a switch is on. */
const shared: Record<Switch, string> = {
  users_switch: '会员和余额',
  product_switch: '项目商品和价格',
  card_switch: '会员卡',
  commission_switch: '岗位和提成规则',
}

/** What it has to do without from now on. */
export const givenUp = (before: Sharing, now: Sharing) =>
  (Object.keys(shared) as Switch[]).filter(name => before[name] && !now[name]).map(name => shared[name])

const all: Switch[] = ['product_switch', 'card_switch', 'users_switch', 'commission_switch']

/** What goes on, and what goes off, with each. */
const switchedWith: Record<Switch, { on: Switch[]; off: Switch[] }> = {
  product_switch: { on: ['product_switch'], off: all },
  card_switch: { on: ['card_switch', 'product_switch', 'commission_switch'], off: ['card_switch', 'users_switch', 'commission_switch'] },
  users_switch: { on: ['users_switch', 'card_switch', 'product_switch'], off: ['users_switch', 'commission_switch'] },
  commission_switch: { on: all, off: ['commission_switch'] },
}

export function changeState(sharing: Sharing, tapped: Switch) {
  const value = sharing[tapped] === 1 ? 0 : 1
  for (const name of switchedWith[tapped][value ? 'on' : 'off']) sharing[name] = value
}
