import type { Call, Flag, Id, Money, PageQuery, PagedList } from '../wire'

/** A merchant who came by the store's poster. */
export interface InvitedMerchant {
  id: Id
  store: { avatar: string; nickname: string; mobile: string }
  /** Whether he opened the service. */
  successful: Flag
  bonus: Money
}

export interface InviteCalls {
  '/invite/list': Call<{ type?: string } & PageQuery, PagedList<InvitedMerchant>>
}
