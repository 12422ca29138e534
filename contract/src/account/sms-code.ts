import type { Call } from '../wire'

/** What an SMS code is good for. */
export type SmsEvent = 'register' | 'resetpwd' | 'bind' | 'changemobile'

export interface SmsCodeCalls {
  '/captcha': Call<undefined, { img: string; key: string }>
  '/send/sms': Call<{ captcha: string; key: string; mobile: string; event: SmsEvent; type?: string }>
  /** Whether a code is right; it stays good for the call that uses it. */
  '/check/verification': Call<{ mobile: string; code: string; scene: SmsEvent }>
}
