import type { AccountCalls } from '@velmora/contract/account'
import { edition } from '@velmora/contract/edition'
import { menuTree } from '@velmora/contract/rights'
import { z } from 'zod'
import { calls } from '../platform/calls'
import { id, mobile, text } from '../platform/input'
import { bindMobile, editMobile, editPassword, needFree, register, retrievePassword } from './accounts'
import { agreement } from './agreement'
import { newCaptcha } from './captcha'
import { registerPhone, resetBadge } from './push'
import { confirmPassword, signIn } from './sign-in'
import { checkCode, sendCode, smsEvents } from './sms-code'
import { setTrade, trades } from './trades'

const password = z.string().max(200)
const newPassword = z.string().min(6, '密码至少6位').max(32, '密码最多32位')
const code = text(6)
const storeName = text(15, 1, '请输入店铺名称')

/** The new password as typed twice. */
const confirmed = <Sent extends { password: string; confirm_password: string }>(input: z.ZodType<Sent>) =>
  input.refine(sent => sent.password === sent.confirm_password, '两次输入不一致')

export default calls<AccountCalls>({
  '/login/password': { open: true, writes: true, input: z.object({ account: text(100), password }), steps: signIn },
  '/register': { open: true, writes: true, input: z.object({ mobile, password: newPassword, code, nickname: storeName, industry_id: id }), steps: register },
  '/retrieve/password': {
    open: true,
    writes: true,
    input: confirmed(z.object({ mobile, password: newPassword, confirm_password: password, code })),
    steps: retrievePassword,
  },
  '/captcha': { open: true, writes: true, steps: newCaptcha },
  '/send/sms': { open: true, writes: true, input: z.object({ captcha: text(20), key: text(100), mobile, event: z.enum(smsEvents) }), steps: sendCode },
  '/check/verification': {
    writes: true,
    input: z.object({ mobile, code, scene: z.enum(smsEvents) }),
    steps: (steps, { scene, ...sent }) => checkCode(steps, { ...sent, event: scene }),
  },
  '/agreement': { open: true, input: z.object({ key: z.enum(['agreement', 'privacy']) }), run: (_, { key }) => ({ content: agreement[key] }) },
  '/industry': { open: true, run: () => trades },
  '/industry/update': { writes: true, input: z.object({ id }), run: setTrade },
  '/bind/mobile': { writes: true, input: z.object({ mobile, code, nickname: storeName, avatar: text(500) }), steps: bindMobile },
  '/checkStoreMobile': {
    input: z.object({ mobile }),
    async run({ tx, admin }, sent) {
      await needFree(tx, sent.mobile, admin.id)
      return null
    },
  },
  '/edit/mobile': { writes: true, input: z.object({ password, mobile, code }), steps: editMobile },
  '/edit/password': {
    writes: true,
    input: confirmed(z.object({ old_password: password, password: newPassword, confirm_password: password })),
    steps: editPassword,
  },
  '/setJPushId': { writes: true, input: z.object({ jpush_id: text(200, 1) }), run: registerPhone },
  '/resetBadge': { writes: true, run: resetBadge },
  '/menu/tree': { run: () => ({ menu: menuTree }) },
  '/checkPassword': { writes: true, input: z.object({ password }), steps: confirmPassword },
  'GET /edition': { open: true, run: () => edition },
  'GET /datetime': { open: true, run: ({ now }) => ({ timestamp: Math.floor(now().getTime() / 1000) }) },
})
