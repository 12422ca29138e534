// The cards that members hold, as phones see them.
import { CardKind } from '@velmora/contract/codes'
import { fullName } from '@velmora/contract/items/products'
import type { CardPrice, HeldCardCalls, MemberCard } from '@velmora/contract/members/cards'
import type { MemberRecord } from '@velmora/contract/members/profile'
import type { Id, PagedList, PageQuery } from '@velmora/contract/wire'
import { and, asc, eq, gt, inArray, isNull, or } from 'drizzle-orm'
import { z } from 'zod'
import { card_types } from '../../cards/schema'
import { product } from '../../items/schema'
import { pageOf } from '../../platform/database/lists'
import { isVisible } from '../../platform/database/visible'
import { seconds } from '../../platform/dates'
import { calls } from '../../platform/http/calls'
import { id, page } from '../../platform/input'
import { notFound, refuse, type Shop } from '../../platform/shop'
import { lockMember } from '../ledger'
import { memberRecord, remaining } from '../profile/record'
import { levels, users, users_card, users_card_product } from '../schema'

const selectCards = (shop: Shop) =>
  shop.tx
    .select({ card: users_card, type: card_types, level: { id: levels.id, name: levels.name } })
    .from(users_card)
    .innerJoin(card_types, eq(card_types.id, users_card.card_id))
    .leftJoin(levels, eq(levels.id, users_card.level_id))

type HeldCard = Awaited<ReturnType<typeof selectCards>>[number]

export async function memberCards(
  shop: Shop,
  { users_id, ...page }: PageQuery & { users_id: Id },
): Promise<PagedList<MemberCard> & { user: MemberRecord }> {
  const user = await memberRecord(shop, users_id)
  const ofMember = and(eq(users_card.users_id, users_id), isNull(users_card.deleted_at))
  const found = await pageOf(shop, users_card, ofMember, page, { order: [asc(users_card.id)], rows: selectCards(shop) })
  return { ...found, list: await withItems(shop, found.list, user), user }
}

async function cardInfo(shop: Shop, { id }: { id: Id }): Promise<{ info: MemberCard & { sets: CardPrice[] } }> {
  const { users_id, card } = await findCard(shop, id)
  const rows = await selectCards(shop).where(eq(users_card.id, id))
  const [info] = await withItems(shop, rows, await memberRecord(shop, users_id))
  const cardPrices = card.product_set ?? []
  const items = cardPrices.length
    ? await shop.tx
        .select()
        .from(product)
        .where(
          inArray(
            product.id,
            cardPrices.map(({ product_id }) => product_id),
          ),
        )
    : []
  const sets = cardPrices.flatMap(({ product_id, type, price, radio }): CardPrice[] => {
    const item = items.find(({ id }) => id === product_id)
    if (!item) return []
    return [
      {
        image: item.images[0] ?? '',
        name: fullName(item),
        product_type: item.type,
        product_price: item.price,
        type: type ? 1 : 0,
        price: price ?? '0.00',
        radio: radio ?? 100,
      },
    ]
  })
  return { info: { ...info!, sets } }
}

/** A card of a member whom this store may serve. */
export async function findCard(shop: Shop, id: Id) {
  const [found] = await shop.tx
    .select({ card: users_card })
    .from(users_card)
    .innerJoin(users, eq(users.id, users_card.users_id))
    .where(and(eq(users_card.id, id), isNull(users_card.deleted_at), isVisible(shop, 'users', users.store_id)))
  return found?.card ?? refuse(notFound)
}

/** The same, to change it: until the call is done, nobody else changes what the member owns. Cards of other `kinds` are refused. */
export async function lockCard(shop: Shop, id: Id, kinds?: CardKind[]) {
  const { users_id, card_type } = await findCard(shop, id)
  if (kinds && !kinds.includes(card_type)) refuse(notFound)
  await lockMember(shop, users_id)
  return findCard(shop, id)
}

async function withItems(shop: Shop, rows: HeldCard[], user: MemberRecord): Promise<MemberCard[]> {
  const items = rows.length
    ? await shop.tx
        .select({ item: users_card_product, product })
        .from(users_card_product)
        .innerJoin(product, eq(product.id, users_card_product.product_id))
        .where(
          and(
            inArray(
              users_card_product.users_card_id,
              rows.map(({ card }) => card.id),
            ),
            or(eq(users_card_product.hidden, 0), gt(users_card_product.number, 0)),
          ),
        )
        .orderBy(users_card_product.id)
    : []
  const now = shop.now()
  return rows.map(({ card, type, level }) => {
    const { id, card_id, surplus_number, use_money, price, end_time, suspend_time } = card
    const card_type = card.card_type
    // While its days do not run a card does not end.
    const clock = suspend_time ?? now
    return {
      id,
      card_id,
      card_type,
      surplus_number,
      use_money,
      price,
      card: {
        id: card_id,
        name: card.card.name ?? type.name,
        duration_type: card.duration_type,
        level_id: level?.id ?? null,
        level: level ?? {},
      },
      duration_type: card.duration_type,
      end_time: seconds(end_time),
      is_expire: card_type === CardKind.value ? user.is_expire : end_time && end_time <= clock ? 1 : 0,
      expire_text: card_type === CardKind.value ? user.expire_text : remaining(end_time, clock),
      suspend_time: seconds(suspend_time),
      products: items
        .filter(({ item }) => item.users_card_id === id)
        .map(({ item, product: { id: product_id, type, name, attr_name, price, images } }) => ({
          id: item.id,
          product_id,
          product: { id: product_id, type, name, attr_name, price, image: images[0] ?? '' },
          number: item.number,
          number_type: item.number_type,
          card_id,
          card_type,
          user_card_id: id,
        })),
    }
  })
}

export default calls<HeldCardCalls>({
  '/users/card': { input: z.object({ ...page, users_id: id }), run: memberCards },
  '/users/card/info': { input: z.object({ id }), run: cardInfo },
})
