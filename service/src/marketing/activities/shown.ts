// What the lists of goods and of customers show alike.
import { firstImage, product } from '../../items/schema'
import { shownMobile } from '../../members/profile/record'
import { users } from '../../members/schema'
import type { Shop } from '../../platform/shop'

/** The item as it is now. */
export const itemColumns = {
  name: product.name,
  image: firstImage(),
  specs: product.specs,
  price: product.price,
  type: product.type,
}

export const customerColumns = { avatar: users.avatar, name: users.name, mobile: users.mobile }

export const shownCustomer = (shop: Shop, { mobile, ...who }: { avatar: string; name: string; mobile: string }) => ({
  ...who,
  mobile: shownMobile(shop, mobile),
})
