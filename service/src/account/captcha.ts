import { randomBytes, randomInt } from 'node:crypto'
import { eq, lt } from 'drizzle-orm'
import { captcha } from '../platform/schema'
import type { Desk, Steps } from '../platform/shop'
import { drawRiddle, riddleLetters } from './riddle'

const minutes = 5

export async function newCaptcha(steps: Steps<Desk>) {
  const text = Array.from({ length: 4 }, () => riddleLetters[randomInt(riddleLetters.length)]).join('')
  const key = randomBytes(12).toString('hex')
  await steps.transact(async ({ tx, now }) => {
    await tx.delete(captcha).where(lt(captcha.expires_at, now()))
    await tx.insert(captcha).values({ key, answer: text, expires_at: new Date(now().getTime() + minutes * 60_000) })
  })
  return { img: `data:image/png;base64,${drawRiddle(text).toString('base64')}`, key }
}

/** Whether the riddle was solved. Each one is good for a single try, right or wrong. */
export async function useCaptcha(steps: Steps<Desk>, key: string, answer: string): Promise<boolean> {
  return steps.transact(async ({ tx, now }) => {
    const [found] = await tx.delete(captcha).where(eq(captcha.key, key)).returning()
    return !!found && found.expires_at > now() && found.answer.toLowerCase() === answer.toLowerCase()
  })
}
