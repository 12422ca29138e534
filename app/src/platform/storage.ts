// What the phone remembers: values keep their type, and a key that was never written reads as the empty text.
import type { StoreRow } from '@velmora/contract/account'
import type { Flag, Id } from '@velmora/contract/wire'
import { removeCredential } from './credentials'

export interface Stored {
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
  payment_method_open: boolean
  openAdShow: boolean
  /** The kind of the category that was saved last: 0 goods, 1 services. */
  'product-type-index': number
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
  /** Forgets everything, the remembered password included. */
  async clear() {
    localStorage.clear()
    await removeCredential('passData')
  },
}
