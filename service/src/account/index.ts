import type { AccountCalls } from '@velmora/contract/account/index'
import type { Area } from '../platform/http/calls'
import accounts from './accounts'
import push from './push'
import { push_phone } from './schema'
import service from './service'
import signIn from './sign-in'
import smsCode from './sms-code'
import trades from './trades'

export default {
  calls: {
    ...accounts,
    ...push,
    ...service,
    ...signIn,
    ...smsCode,
    ...trades,
  },
  keptOnClearing: [push_phone],
} satisfies Area<AccountCalls>
