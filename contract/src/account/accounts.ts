// How accounts come to be, and change.
import type { Call } from '../wire'
import type { SignInReply } from './sign-in'

export interface OwnAccountCalls {
  '/register': Call<{ mobile: string; password: string; code: string; nickname: string; industry_id: number }, SignInReply>
  '/retrieve/password': Call<{ mobile: string; password: string; confirm_password: string; code: string }>
  '/bind/mobile': Call<{ mobile: string; code: string; nickname: string; avatar: string }>
  /** Succeeds when no account uses the number. */
  '/checkStoreMobile': Call<{ mobile: string }>
  '/edit/mobile': Call<{ password: string; mobile: string; code: string }>
  '/edit/password': Call<{ old_password: string; password: string; confirm_password: string }>
}
