import type { MaintenancePlanCalls } from '@velmora/contract/cars/plans'
import { desc } from 'drizzle-orm'
import { z } from 'zod'
import { deleteRow, ownRows, saveRow } from '../platform/database/rows'
import { calls } from '../platform/http/calls'
import { days, flag, id, maybe, page, units } from '../platform/input'
import { refuse } from '../platform/shop'
import { right } from './orders'
import { car_plan } from './schema'

const { id: planId, time, mileage, notify } = car_plan

export default calls<MaintenancePlanCalls>({
  '/car/upkeep_tpl/list': {
    input: z.object(page),
    run: shop => shop.tx.select({ id: planId, time, mileage, notify }).from(car_plan).where(ownRows(shop, car_plan)).orderBy(desc(planId)),
  },
  '/car/upkeep_tpl/form': {
    writes: true,
    right,
    input: z.object({ id: maybe(id), time: days, mileage: units, notify: flag }),
    async run(shop, { id, ...plan }) {
      // After no days at all he would be reminded the next morning.
      if (!plan.time && (plan.notify || !plan.mileage)) refuse('请输入天数')
      return { id: await saveRow(shop, car_plan, id || undefined, plan) }
    },
  },
  '/car/upkeep_tpl/delete': { writes: true, right, input: z.object({ id }), run: (shop, { id }) => deleteRow(shop, car_plan, id) },
})
