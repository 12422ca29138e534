// What staff are paid for: one row for each kind of work.
import { CardSaleKind, CommissionScene as Scene, CommissionScope as Scope, LadderKind } from '@velmora/contract/codes'

export type PaidBy = 'counts' | 'storedValue' | 'money'

interface Numbers {
  /** The rules that reward it; none: the card that pays brings its own, and no stage raises them. */
  scope: Scope | null
  /** How it is booked, by what pays for it. */
  scene: Record<PaidBy, Scene>
  /** The achievement that it adds to. */
  achievement: LadderKind
  /** Cash may have rewards of its own. */
  cash: boolean
}

const always = (scene: Scene) => ({ counts: scene, storedValue: scene, money: scene })
const service = { counts: Scene.serviceByCounts, storedValue: Scene.serviceByStoredValue, money: Scene.serviceByMoney }

// oxfmt-ignore
export const workKinds = {
  goods:         { scope: Scope.goods,       scene: always(Scene.goods),       achievement: LadderKind.goods,        cash: true },
  service:       { scope: Scope.service,     scene: service,                   achievement: LadderKind.services,     cash: true },
  boxSetService: { scope: null,              scene: service,                   achievement: LadderKind.services,     cash: false },
  typedAmount:   { scope: Scope.typedAmount, scene: always(Scene.typedAmount), achievement: LadderKind.typedAmounts, cash: true },
  cardSold:      { scope: Scope.card,        scene: always(Scene.card),        achievement: LadderKind.cards,        cash: false },
  countsSold:    { scope: Scope.counts,      scene: always(Scene.card),        achievement: LadderKind.cards,        cash: false },
  valueSold:     { scope: Scope.storedValue, scene: always(Scene.card),        achievement: LadderKind.cards,        cash: false },
} satisfies Record<string, Numbers>

export type WorkKind = keyof typeof workKinds

/** How work is booked that adds to this achievement. */
export const scenesOf = (kind: LadderKind): Scene[] =>
  Object.values(workKinds).flatMap(({ achievement, scene }) =>
    kind === LadderKind.all || kind === achievement ? Object.values(scene) : [],
  )

export const cardSales = {
  [CardSaleKind.card]: 'cardSold',
  [CardSaleKind.counts]: 'countsSold',
  [CardSaleKind.storedValue]: 'valueSold',
} as const
