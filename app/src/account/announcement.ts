// What is heard of a message: the names of the recorded clips, in their order.
import type { PushMessage } from '@velmora/contract/account/push'

const units = ['', '十', '百', '千']
const groups = ['', '万', '亿', '万亿', '亿亿']

/** A whole number as it is spoken: a character, a clip. */
export function spokenNumber(digits: string): string {
  let text = ''
  for (let index = 0; index < digits.length; index++) {
    const place = digits.length - 1 - index
    const digit = digits[index]!
    if (digit !== '0') text += digit + units[place % 4]
    else if (!text.endsWith('零')) text += '零'
    const group = digits.slice(Math.max(index - 3, 0), index + 1)
    if (place > 0 && place % 4 === 0 && /[1-9]/.test(group)) text = text.replace(/零$/, '') + groups[place / 4]
  }
  return text.replace(/零$/, '') || '零'
}

export function clipsOf({ event, data }: PushMessage): string[] {
  if (event === 'subscribe') return ['yu_yin_bo_bao']
  if (event !== 'scanPay') return [data.ziti === 1 ? 'hexiao' : 'dahuo']
  if (data.type === 'card') return []
  const [whole = '', decimals] = String(data.amount).split('.')
  const spoken = decimals ? ['点', ...decimals.slice(0, 2).replaceAll('0', '零')] : []
  return [data.type, ...spokenNumber(whole), ...spoken, 'yuan']
}

/** Plays one clip after the other; one that fails ends the announcement. */
export function speak(clips: string[]) {
  const player = new Audio()
  const next = () => {
    const clip = clips.shift()
    if (!clip) return
    player.src = `/mp3/${encodeURIComponent(clip)}.mp3`
    player.play().catch(() => {})
  }
  player.onended = next
  next()
}
