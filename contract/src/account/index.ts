import type { OwnAccountCalls } from './accounts'
import type { PushCalls } from './push'
import type { ServiceCalls } from './service'
import type { SignInCalls } from './sign-in'
import type { SmsCodeCalls } from './sms-code'
import type { TradeCalls } from './trades'

export interface AccountCalls extends OwnAccountCalls, PushCalls, ServiceCalls, SignInCalls, SmsCodeCalls, TradeCalls {}
