// Codes sent by SMS: each proves that somebody holds a phone, once and for one purpose.
import { randomInt } from 'node:crypto'
import type { SmsCodeCalls, SmsEvent } from '@velmora/contract/account/sms-code'
import { and, eq, gt, lt } from 'drizzle-orm'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { forgive, guarded, limit } from '../platform/http/limits'
import { digest } from '../platform/http/session'
import { mobile, text } from '../platform/input'
import { logError } from '../platform/log'
import { filledText } from '../platform/outside/texts'
import { isUndeliverable, Refusal, refuse, type Desk, type Steps } from '../platform/shop'
import { newCaptcha, useCaptcha } from './captcha'
import { sms_code } from './schema'
import { findAccount } from './sign-in'

/** As the texts say. */
const minutes = 5
const wrongCode = '验证码错误或已过期'
export const numberTaken = '该手机号已有账号'

const smsEvents = ['register', 'resetpwd', 'bind', 'changemobile'] as const satisfies SmsEvent[]

export interface Proof {
  mobile: string
  event: SmsEvent
  code: string
}

const hash = ({ mobile, event, code }: Proof) => digest(`${mobile} ${event} ${code}`)

async function sendCode(steps: Steps<Desk>, sent: { captcha: string; key: string; mobile: string; event: SmsEvent }): Promise<null> {
  const { mobile, event } = sent
  if (!(await useCaptcha(steps, sent.key, sent.captcha))) refuse('图形验证码不正确，请重新输入', { reason: 'captcha' })
  const known = !!(await steps.transact(({ tx }) => findAccount(tx, mobile)))
  if (event === 'resetpwd' && !known) refuse('该手机号尚未注册')
  if (event !== 'resetpwd' && known) refuse(numberTaken)
  // The provider sends no more to a number: another code would only make the one on its way worthless.
  await limit(steps, `sms of the minute ${mobile}`, 1, 1, seconds => `请${seconds}秒后再获取验证码`)
  const { address } = steps
  await limit(steps, `sms ${address} ${mobile}`, 5, 10)
  // One address alone does not use up what a number gets.
  for (const [who, most] of [
    [`${address} ${mobile}`, 10],
    [address, 100],
    [mobile, 20],
  ] as const)
    await limit(steps, `sms of the day ${who}`, most, 24 * 60, '今天获取验证码的次数过多，请明天再试')

  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const save = () => saveCode(steps, { mobile, event, code })
  await steps.outside.send({ kind: 'sms', to: mobile, code, ...filledText(`code_${event}`, { code }) }).catch(async error => {
    // What the provider refuses never arrives, and the former code stays good. After any other fault it may be on its way.
    if (!(error instanceof Refusal)) await save()
    // A lacking setting keeps everybody out, and only whoever runs the service can mend it.
    else logError('codes by SMS', error, isUndeliverable(error))
    throw error
  })
  await save()
  return null
}

async function saveCode(steps: Steps<Desk>, proof: Proof) {
  const { mobile, event } = proof
  await steps.transact(async ({ tx, now }) => {
    const row = { code_hash: hash(proof), expires_at: new Date(now().getTime() + minutes * 60_000) }
    await tx.delete(sms_code).where(lt(sms_code.expires_at, now()))
    await tx
      .insert(sms_code)
      .values({ mobile, event, ...row })
      .onConflictDoUpdate({ target: [sms_code.mobile, sms_code.event], set: row })
  })
  await forgive(steps, triesAt(proof))
}

const triesAt = ({ mobile, event }: Pick<Proof, 'mobile' | 'event'>) => `code ${event} ${mobile}`

/** Runs what a code allows, and refuses it when the code is wrong. After five wrong ones the right one is worth nothing either. */
export const byCode = <T>(steps: Steps<Desk>, proof: Proof, run: () => Promise<T>): Promise<T> =>
  guarded(steps, triesAt(proof), { each: 5, all: 20, minutes, refusal: '验证码已失效，请重新获取' }, run)

const right = (proof: Proof, now: Date) =>
  and(eq(sms_code.mobile, proof.mobile), eq(sms_code.event, proof.event), eq(sms_code.code_hash, hash(proof)), gt(sms_code.expires_at, now))

/** Refuses unless the code is right, and leaves it for the call that uses it. */
export async function checkCode({ tx, now }: Desk, proof: Proof): Promise<null> {
  const found = await tx.select().from(sms_code).where(right(proof, now()))
  return found.length ? null : refuse(wrongCode)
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
    anybody: 'it concerns the account itself',
    input: z.object({ mobile, code: text(6), scene: z.enum(smsEvents) }),
    steps(steps, { scene, ...sent }) {
      const proof = { ...sent, event: scene }
      return byCode(steps, proof, () => steps.transact(desk => checkCode(desk, proof)))
    },
  },
})
