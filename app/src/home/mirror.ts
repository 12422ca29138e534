// What the service knows of the store, kept on the phone for the screens that cannot wait for it.
import type { StoreInfoReply } from '@velmora/contract/home/store'
import { getMenu } from '@velmora/contract/rights'
import type { SettingGroups } from '@velmora/contract/settings/groups'
import { storage } from '@/platform/storage'

export function mirrorSettings(setting: SettingGroups['payment_commission'] | undefined) {
  if (!setting) {
    storage.set('payment_method_open', false)
    storage.set('product_commission_open', false)
    storage.set('commission_staff_open', false)
    storage.set('royalty_method', 1)
    return
  }
  const { commission_set } = setting
  storage.set('zd_commission_switch', !!commission_set.zd_commission_switch)
  storage.set('payment_method_open', Number(setting.payment_method_open) !== 0)
  storage.set('print_ticket', setting.print_switch)
  storage.set('self_add_commission', setting.self)
  storage.set('product_commission_open', Number(setting.product_commission_open) !== 0)
  storage.set('commission_staff_open', !!commission_set.staff_switch)
  storage.set('royalty_method', commission_set.royalty_method)
  storage.set('goods_number_switch', commission_set.goods_number_switch)
}

export function mirrorStore({ info, tokenInfo, column_sort, users_field, edition }: StoreInfoReply) {
  storage.set('tokenInfoStaffId', tokenInfo.staff)
  storage.set('email', info.email)
  storage.set('column_sort', column_sort)
  storage.set('users_field', users_field)
  storage.set('supplier_id', info.supplier_id)
  storage.set('coupon_scope', info.coupon_scope)
  storage.set('industry_id', info.industry_id)
  storage.set('is_admin', tokenInfo.is_admin)
  if (!tokenInfo.is_admin) storage.set('menusRouter', getMenu(tokenInfo.allMenus, tokenInfo.menus))
  // Where its money is paid out to is nobody's business who finds the phone: its screens ask for it.
  const { bank_name, bank_code, bank, bank_number, card_by, wx_openid, wx_avatar, wx_nickname, ...store } = info
  storage.set('userinfo', store)
  storage.set('store', store)
  storage.set('version_code', edition.version)
}
