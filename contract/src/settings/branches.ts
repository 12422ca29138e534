// The stores of a chain: one head store, and branches that each say what they share.
import type { StoreRow } from '../account/sign-in'
import type { Call, Flag, Id } from '../wire'
import type { OperatorStatus, SavedOperator, TickedMenu } from './operators'

export interface BranchStore {
  nickname: string
  /** Four figures, as text: "0123". */
  number: string
  contacts: string
  contacts_mobile: string
  avatar: string
  region: string
  address: string
  /** Whether it shares its members, items, card types, and staff and commission rules. */
  users_switch: Flag
  product_switch: Flag
  card_switch: Flag
  commission_switch: Flag
}

/** A new branch comes with its first operator; of one that exists, an empty password and whatever is absent stay as they are. */
export interface BranchForm extends Partial<BranchStore> {
  id?: Id
  /** The first operator: whom the branch has, what he is called, and what he may do. */
  admin_id?: Id
  username?: string
  password?: string
  name?: string
  status?: OperatorStatus
  jurisdictionList?: Id[]
}

export interface BranchInfo {
  info: BranchStore & { id: Id }
  /** None where the first operator has gone. */
  default_admin: { id: Id; username: string; name: string; status: OperatorStatus; menus: Id[]; allMenus: TickedMenu[] } | null
}

export interface BranchCalls {
  /** All stores of the chain, for everybody who works in it. With a member also the closed ones in which he was. */
  '/store/lists': Call<{ users_id?: Id } | undefined, { store: StoreRow[] }>
  '/store/basicInfo': Call<{ id: Id; check?: Flag }, BranchInfo>
  '/store/sub': Call<BranchForm, SavedOperator>
  /** Only minutes after `/checkPassword`. */
  '/store/del': Call<{ id: Id }>
}
