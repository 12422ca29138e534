// The ladders of achievement as their screen edits them.
import { LadderKind } from '@velmora/contract/codes'
import type { LadderStage } from '@velmora/contract/staff/rules'

export type Ladders = Record<LadderKind, LadderStage[]>

const kinds = Object.values(LadderKind)
/** Those that count while each kind of achievement has its own. */
export const detailed: Record<string, LadderKind> = {
  充值办卡: LadderKind.cards,
  项目服务: LadderKind.services,
  商品销售: LadderKind.goods,
  手输消费金额: LadderKind.typedAmounts,
}

const blank = (start = ''): LadderStage => ({ start, end: '', radio: '' })

export const addStage = (ladder: LadderStage[]) => void ladder.push(blank(ladder.at(-1)?.end))

export function readLadders(stages: (LadderStage & { type: LadderKind })[]): Ladders {
  const stagesOf = (kind: LadderKind) => stages.filter(({ type }) => type === kind).map(({ start, end, radio }) => ({ start, end, radio }))
  return Object.fromEntries(kinds.map(kind => [kind, stagesOf(kind).length ? stagesOf(kind) : [blank()]])) as Ladders
}

/** The next stage begins where this one ends. */
export function startNextStage(ladder: LadderStage[], place: number) {
  const next = ladder[place + 1]
  if (next) next.start = ladder[place]!.end
}

/** Empties an end that does not lie above its start; the answer is whether it was right. */
export function checkEnd(ladder: LadderStage[], place: number): boolean {
  const stage = ladder[place]!
  const right = Number(stage.end) > Number(stage.start)
  if (!right) stage.end = ''
  startNextStage(ladder, place)
  return right
}

/** What is saved, or why it cannot be. */
export function sentLadders(ladders: Ladders, ladder_type: 1 | 2): Ladders | string {
  const ends = ({ end }: LadderStage) => Number(end) > 0
  const kept = Object.fromEntries(kinds.map(kind => [kind, ladders[kind].filter(ends)])) as Ladders
  for (const kind of ladder_type === 1 ? [LadderKind.all] : Object.values(detailed)) {
    // A rate without an end is meant to count: dropped, it would be missing in the pay.
    const open = ladders[kind]
      .filter(stage => ends(stage) || Number(stage.radio) > 0)
      .findIndex(stage => stage.start === '' || !ends(stage))
    if (open >= 0) return `阶段${stageNumber(open + 1)}请填写完整`
    kept[kind] = kept[kind].map(stage => ({ ...stage, radio: Number(stage.radio) > 0 ? stage.radio : '0' }))
  }
  return kept
}

/** 21 is 二十一. */
export function stageNumber(number: number): string {
  const digits = [...String(number)]
  const text = digits.map((digit, place) =>
    digit === '0' ? '零' : '一二三四五六七八九'[Number(digit) - 1]! + ['', '十', '百', '千'][digits.length - 1 - place]!,
  )
  return text.join('').replace(/零+$/, '').replace(/零+/g, '零')
}
