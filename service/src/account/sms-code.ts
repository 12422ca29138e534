// Codes sent by SMS: each proves that somebody holds a phone, once and for one purpose.
import { randomInt } from 'node:crypto'
import type { SmsCodeCalls, SmsEvent } from '@velmora/contract/account/sms-code'
import { and, eq, gt, lt } from 'drizzle-orm'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { limit } from '../platform/http/limits'
import { digest } from '../platform/http/session'
import { mobile, text } from '../platform/input'
import { refuse, type Desk, type Steps } from '../platform/shop'
import { newCaptcha, useCaptcha } from './captcha'
import { sms_code } from './schema'
import { findAccount } from './sign-in'

const minutes = 5
const wrongCode = '验证码错误或已过期'
export const numberTaken = '该手机号已有账号'

const purposes: Record<SmsEvent, string> = {
  register: '注册账号',
  resetpwd: '找回密码',
  bind: '绑定手机号',
  changemobile: '修改手机号',
}
const smsEvents = Object.keys(purposes) as SmsEvent[]

export interface Proof {
  mobile: string
  event: SmsEvent
  code: string
}

const hash = ({ mobile, event, code }: Proof) => digest(`${mobile} ${event} ${code}`)

export async function sendCode(steps: Steps<Desk>, sent: { captcha: string; key: string; mobile: string; event: SmsEvent }): Promise<null> {
  const { mobile, event } = sent
  if (!(await useCaptcha(steps, sent.key, sent.captcha))) refuse('图形验证码不正确，请重新输入', { reason: 'captcha' })
  const known = !!(await steps.transact(({ tx }) => findAccount(tx, mobile)))
  if (event === 'resetpwd' && !known) refuse('该手机号尚未注册')
  if (event !== 'resetpwd' && known) refuse(numberTaken)
  await limit(steps, `sms ${mobile}`, 5, 10)

  const code = String(randomInt(1_000_000)).padStart(6, '0')
  await steps.transact(async ({ tx, now }) => {
    const row = { code_hash: hash({ mobile, event, code }), expires_at: new Date(now().getTime() + minutes * 60_000) }
    await tx.delete(sms_code).where(lt(sms_code.expires_at, now()))
    await tx
      .insert(sms_code)
      .values({ mobile, event, ...row })
      .onConflictDoUpdate({ target: [sms_code.mobile, sms_code.event], set: row })
  })
  await steps.outside.send({
    kind: 'sms',
    to: mobile,
    code,
    text: `验证码 ${code}，用于${purposes[event]}，${minutes}分钟内有效。请勿告诉他人。`,
  })
  return null
}

/** Counts a try at a code: six figures are soon guessed by whoever may try for ever. */
export async function limitCodes(steps: Steps<Desk>, { mobile, event }: Proof) {
  await limit(steps, `code ${event} ${mobile}`, 10, minutes)
}

const right = (proof: Proof, now: Date) =>
  and(eq(sms_code.mobile, proof.mobile), eq(sms_code.event, proof.event), eq(sms_code.code_hash, hash(proof)), gt(sms_code.expires_at, now))

/** Refuses unless the code is right, and leaves it for the call that uses it. */
export async function checkCode(steps: Steps<Desk>, proof: Proof): Promise<null> {
  await limitCodes(steps, proof)
  const found = await steps.transact(({ tx, now }) => tx.select().from(sms_code).where(right(proof, now())))
  if (!found.length) refuse(wrongCode)
  return null
}

/** Refuses unless the code is right, and uses it up. */
export async function takeCode({ tx, now }: Desk, proof: Proof) {
  const used = await tx.delete(sms_code).where(right(proof, now())).returning()
  if (!used.length) refuse(wrongCode)
}

export default calls<SmsCodeCalls>({
  '/captcha': { open: true, tries: 60, writes: true, steps: newCaptcha },
  '/send/sms': {
    open: true,
    tries: 50,
    writes: true,
    input: z.object({ captcha: text(20), key: text(100), mobile, event: z.enum(smsEvents) }),
    steps: sendCode,
  },
  '/check/verification': {
    writes: true,
    input: z.object({ mobile, code: text(6), scene: z.enum(smsEvents) }),
    steps: (steps, { scene, ...sent }) => checkCode(steps, { ...sent, event: scene }),
  },
})
