// What the phone remembers: values keep their type, and a key that was never written reads as the empty text.
import type { StoreRow } from '@velmora/contract/account/sign-in'
import type { CardSaleKind } from '@velmora/contract/codes'
import type { PayoutAccount } from '@velmora/contract/finance/payout-account'
import type { StoreInfo } from '@velmora/contract/home/store'
import type { CustomField } from '@velmora/contract/members/fields'
import type { Flag, Id } from '@velmora/contract/wire'
import type { PrinterDevice } from './phone/bluetooth'
import { removeCredential } from './phone/credentials'

/** Screens with a tutorial; under the same key the phone remembers that its button was closed. */
export type Tutorial =
  | 'MemberConsumption'
  | 'Membermanagement'
  | 'handleCardMember'
  | 'SelectCard'
  | 'Projectgoodsew_file'
  | 'EmployeeManagement'
  | 'Chainmanagement'
  | 'businessSettings'
  | 'PaymentManagement'
  | 'BookingManagement'
  | 'Marketingfission'
  | 'MicroMall'
  | 'stock'
  | 'my'

/** A form that has posted something, or been paid, and knows of no answer. */
export interface UnansweredForm {
  key: string
  /** Whose it is: nobody else can give it back. */
  account?: string
  /** What the customer paid for it by scan. */
  charge_id?: Id
}

export interface Stored extends Record<Tutorial, boolean> {
  user_token: string
  /** The current store. */
  id: Id
  store: StoreRow
  industry_id: number
  user_mobile: string
  is_admin: Flag
  /** As it was at sign-in. */
  admin: Flag
  admin_name: string
  menusRouter: string[]
  account: string
  /** Whether the password is remembered. */
  pass: '0' | '1'
  userinfo: Omit<StoreInfo, keyof PayoutAccount>
  /** The edition of the customers' pages to which links lead. */
  wx_config: string
  /** The employee who is signed in, where he is one. */
  tokenInfoStaffId: { id: Id; name: string; job_id: Id | null }
  /** Where the member list is mailed. */
  email: string
  /** Where the letter of authority for an SMS signature was mailed last. */
  emailto: string
  /** Rows of the member form that stand in the open. */
  column_sort: string[]
  /** What the store asks of its members besides: the form has them from the start. */
  users_field: CustomField[]
  supplier_id: number
  coupon_scope: Flag | boolean
  /** 1 once the store has been switched. */
  check: Flag
  /** Whether the last switch led from the head store to one of its branches. */
  storeSwitch: boolean
  /** Whether the form of a grade shows all that can be set. */
  put: Flag
  /** Settings of the store that checkouts read. */
  payment_method_open: boolean
  print_ticket: Flag | boolean
  /** Receipt printers that this phone has been connected to, the newest first. */
  bluetoothList: PrinterDevice[]
  zd_commission_switch: Flag | boolean
  self_add_commission: Flag
  product_commission_open: boolean
  commission_staff_open: Flag | boolean
  royalty_method: number
  goods_number_switch: Flag
  fkk_switch: Flag
  /** Whether the home tab shows amounts. */
  openEyes: boolean
  is_close_service: boolean
  /** Where tutorial buttons stand, in px from the top. */
  is_close_serviceVideoH: number
  /** The latest version of the app, as it is written. */
  version_code: string
  openAdShow: boolean
  /** What the floor showed last: 1 rooms, 2 hand cards. */
  Fscurrent: 1 | 2
  /** Whether the older room pickers stand open for several rooms. */
  type: boolean
  /** Forms without an answer, by window. */
  open_forms: Record<string, UnansweredForm[]>
  /** The service's: how far it is ahead of the phone's, in ms, and its time zone. */
  clock: { ahead: number; zone: string | undefined }
  /** 1 while a card deduction that began on a member's page is under way: it goes back there. */
  userTypeSkip: Flag
  /** The calendar of the member that was saved last: 0 solar, 1 lunar. */
  birthday_type: Flag
  /** The kind of the item that was saved last: 1 goods, 2 services. */
  itens: number
  /** The kind of the card type that was saved last. */
  card_type: 1 | 2 | 3 | 5 | 6
  /** What the last card sale was: 1 a card, 2 counts, 3 stored value. */
  optIndex: CardSaleKind
  /** The kind of the category that was saved last: 0 goods, 1 services. */
  'product-type-index': number
  /** Whether bookings are shown as a board. */
  reservationList_isBoard: boolean
  curVersion: number
  orignVersion: number
  popupUpdate: number
}

export const storage = {
  get<Key extends keyof Stored>(key: Key): Stored[Key] | '' {
    const text = localStorage.getItem(key)
    if (text === null) return ''
    try {
      return JSON.parse(text)
    } catch {
      return ''
    }
  },
  set<Key extends keyof Stored>(key: Key, value: Stored[Key] | '') {
    localStorage.setItem(key, JSON.stringify(value))
  },
  /** Forgets everything, the remembered password included. What became of forms without an answer is asked at the next sign-in. */
  async clear() {
    const forms = storage.get('open_forms')
    localStorage.clear()
    if (forms) storage.set('open_forms', forms)
    await removeCredential('passData')
  },
}
