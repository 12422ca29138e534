import type { GiveBackCalls } from '@velmora/contract/sales/give-back'
import { z } from 'zod'
import { calls } from '../../platform/http/calls'
import { giveBack } from '../../platform/http/once'
import { id, text } from '../../platform/input'
import { returnUnspent } from './charge'

export default calls<GiveBackCalls>({
  '/form/giveBack': {
    writes: true,
    anybody: 'the form was his',
    input: z.object({ key: text(100, 1), charge_id: id.optional() }),
    async run({ tx, store, admin }, { key, charge_id }) {
      const earlier = await giveBack(tx, { store, admin: admin.id, key })
      // Unless that bill has spent it.
      if (charge_id) await returnUnspent(tx, charge_id, admin.id)
      return { earlier }
    },
  },
})
