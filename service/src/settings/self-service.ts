// How customers pay who scan the store's own code.
import type { ItemFilters, SelfServiceCalls, SelfServiceQrConfig } from '@velmora/contract/settings/self-service'
import { jsonText, type Id } from '@velmora/contract/wire'
import { z } from 'zod'
import { soldHere } from '../items/catalogue'
import { kind } from '../items/kind'
import { calls, type Read } from '../platform/http/calls'
import { chosenIds, id, json, maybe, oneOrTwo, text } from '../platform/input'
import { codePicture } from '../platform/qr'
import { readSetting, saveSetting } from '../platform/settings'
import { refuse, type Shop } from '../platform/shop'

const key = 'self_service'

interface Saved {
  type: 1 | 2
  ids: Id[]
  select_type: 1 | 2
  filters: ItemFilters
}

async function selfService(shop: Shop) {
  const { type, ids, select_type, filters } = await readSetting<Saved>(shop, key, { type: 1, ids: [], select_type: 1, filters: {} })
  const sold = await soldHere(shop, ids)
  return {
    type,
    product_id: sold.join(),
    product_name: `已选择${sold.length}个商品`,
    select_type,
    filters: jsonText(filters),
    qrcode: codePicture(`self-service/${shop.store}`),
  }
}

async function saveSelfService(shop: Shop, { type, select_type, filters, product_id }: Read<SelfServiceQrConfig>): Promise<null> {
  const ids = await soldHere(shop, product_id.split(',').map(Number))
  if (type === 2 && select_type === 1 && !ids.length) refuse('请选择商品')
  await saveSetting(shop, key, { type, ids, select_type, filters: select_type === 2 ? filters : {} })
  return null
}

/** The phone says 0, or nothing, for every kind. */
const anyKind = z.preprocess(value => Number(value) || undefined, kind.optional())
const idList = z.string().refine(ids => chosenIds.safeParse(ids ? ids.split(',') : []).success, '请选择商品')

export default calls<SelfServiceCalls>({
  '/merchant/getConfig': { run: selfService },
  '/merchant/setConfig': {
    writes: true,
    anybody: 'everybody at the counter may',
    input: z.object({
      type: oneOrTwo,
      product_id: idList,
      product_name: text(50),
      select_type: oneOrTwo,
      filters: json(z.object({ type: anyKind, class_id: maybe(id) }), {}),
    }),
    run: saveSelfService,
  },
})
