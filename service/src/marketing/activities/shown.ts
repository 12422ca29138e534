// What the lists of goods and of customers show alike.
import { sql } from 'drizzle-orm'
import { firstImage, product } from '../../items/schema'
import { shownMobile } from '../../members/profile/record'
import { users } from '../../members/schema'
import type { Shop } from '../../platform/shop'

/** The item as it is now. */
export const itemColumns = {
  name: product.name,
  image: firstImage(),
  /** Which of its specifications, or what it is without others. */
  specs: sql<string>`coalesce(nullif(${product.attr_name}, ''), ${product.specs})`,
  price: product.price,
  type: product.type,
}

export const customerColumns = { avatar: users.avatar, name: users.name, mobile: users.mobile }

export const shownCustomer = (shop: Shop, { mobile, ...who }: { avatar: string; name: string; mobile: string }) => ({
  ...who,
  mobile: shownMobile(shop, mobile),
})
