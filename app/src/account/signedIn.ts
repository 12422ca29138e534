import type { SignInReply, StoreRow } from '@velmora/contract/account/sign-in'
import { getMenu } from '@velmora/contract/rights'
import { showMessage } from '@/platform/dialogs'
import { auora } from '@/platform/phone/push'
import { relaunch } from '@/platform/stack'
import { storage } from '@/platform/storage'

/** Keeps who has signed in, and where. */
export function keepSignIn(account: string, { token, data }: SignInReply) {
  const { is_admin, allMenus, menus, default_store } = data
  storage.set('account', account)
  storage.set('is_admin', is_admin)
  if (!is_admin) storage.set('menusRouter', getMenu(allMenus, menus))
  storage.set('id', default_store.id)
  storage.set('admin', is_admin)
  storage.set('user_token', token)
  storage.set('industry_id', default_store.industry_id)
  void auora()
}

/** Leads on to the home screen, for a store without a trade by way of choosing one. */
export function enterStore(store: StoreRow) {
  storage.set('user_mobile', store.mobile)
  storage.set('store', store)
  relaunch(store.industry_id ? '/pages/tabbar/home/index' : '/pages/login/label')
}

/** Windows share the sign-in. Once another one has changed it, what is open here would be booked in the wrong store, or by somebody else. */
export function followOtherWindows() {
  const storeOf = (text: string | null) => text && (JSON.parse(text) as StoreRow).id
  addEventListener('storage', ({ key, oldValue, newValue }) => {
    if (!newValue || (key !== 'user_token' && (key !== 'store' || storeOf(oldValue) === storeOf(newValue)))) return
    relaunch('/pages/tabbar/home/index')
    void showMessage('其他窗口切换了店铺或账号，请核对当前店铺')
  })
}
