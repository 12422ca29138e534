// Stages of achievement that raise commissions.
import { LadderKind } from '@velmora/contract/codes'
import type { LadderCalls, LadderStage } from '@velmora/contract/staff/rules'
import { eq } from 'drizzle-orm'
import { z } from 'zod'
import { settingsStore } from '../../platform/database/visible'
import { calls } from '../../platform/http/calls'
import { figureText, json, lines, money, oneOrTwo } from '../../platform/input'
import { refuse, type Shop } from '../../platform/shop'
import { ladder } from '../schema'
import { ratio } from './job-rules'

async function ladders(shop: Shop) {
  const rows = await shop.tx
    .select()
    .from(ladder)
    .where(eq(ladder.store_id, settingsStore(shop, 'commission')))
    .orderBy(ladder.type, ladder.start)
  return {
    ladder_type: rows[0]?.ladder_type ?? 1,
    ladder: rows.map(({ start, end, radio, type }) => ({
      start: String(Number(start)),
      end: String(Number(end)),
      radio: figureText(radio),
      type,
    })),
  }
}

type Sent = { ladder_type: 1 | 2 } & { [Kind in LadderKind as `ladder_data${Kind}`]: LadderStage[] }

async function saveLadders(shop: Shop, { ladder_type, ...sent }: Sent) {
  const { tx } = shop
  const [store] = await settingsStore(shop, 'commission')
  const store_id = store!.id
  const rows = Object.values(LadderKind).flatMap(type =>
    sent[`ladder_data${type}`].map(stage => ({ store_id, ladder_type, type, ...stage })),
  )
  for (const [place, { type, start, end }] of rows.entries()) {
    const before = rows[place - 1]
    const apart = before?.type !== type || Number(start) >= Number(before.end)
    if (Number(end) <= Number(start) || !apart) refuse('请输入正确的阶段')
  }
  await tx.delete(ladder).where(eq(ladder.store_id, store_id))
  if (rows.length) await tx.insert(ladder).values(rows)
  return null
}

const stages = json(lines(z.object({ start: money, end: money, radio: ratio }), 100), [])

export default calls<LadderCalls>({
  '/commissionLadder/get': { right: 'commissionSetting', run: ladders },
  '/commissionLadder/set': {
    writes: true,
    right: 'commissionSetting',
    done: '设置成功',
    input: z.object({
      ladder_type: oneOrTwo,
      ladder_data1: stages,
      ladder_data2: stages,
      ladder_data3: stages,
      ladder_data4: stages,
      ladder_data5: stages,
    }),
    run: saveLadders,
  },
})
