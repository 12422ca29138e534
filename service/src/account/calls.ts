import type { AccountCalls } from '@velmora/contract/account'
import { menuTree } from '@velmora/contract/rights'
import { z } from 'zod'
import { calls } from '../platform/calls'
import { text } from '../platform/input'
import { newCaptcha } from './captcha'
import { confirmPassword, signIn } from './sign-in'

export default calls<AccountCalls>({
  '/login/password': { open: true, writes: true, input: z.object({ account: text(100), password: z.string().max(200) }), steps: signIn },
  '/captcha': { open: true, writes: true, steps: newCaptcha },
  '/menu/tree': { run: () => ({ menu: menuTree }) },
  '/checkPassword': { writes: true, input: z.object({ password: z.string().max(200) }), steps: confirmPassword },
  'GET /datetime': { open: true, run: ({ now }) => ({ timestamp: Math.floor(now().getTime() / 1000) }) },
})
