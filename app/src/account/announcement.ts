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
  if (event === 'wechat_order') return [data.ziti === 1 ? 'hexiao' : 'dahuo']
  if (event !== 'scanPay' || data.type === 'card') return []
  const [whole = '', decimals] = String(data.amount).split('.')
  const spoken = decimals ? ['点', ...decimals.slice(0, 2).replaceAll('0', '零')] : []
  return [data.type, ...spokenNumber(whole), ...spoken, 'yuan']
}

/** One for all: an iPhone's browser plays only what a tap has started. */
const player = new Audio()
addEventListener(
  'click',
  () => {
    player.play().catch(() => {})
    player.pause()
  },
  { capture: true, once: true },
)

let announced = Promise.resolve()

/** Plays one clip after the other; one that fails ends the announcement. The next announcement waits for its end. */
export function speak(clips: string[]) {
  announced = announced.then(() => play(clips)).catch(() => {})
}

async function play(clips: string[]) {
  for (const clip of clips) {
    player.src = `/mp3/${encodeURIComponent(clip)}.mp3`
    // At its end, when the phone rings, or when the rest of it does not arrive.
    const over = new Promise(resolve => (player.onpause = player.onerror = resolve))
    await player.play()
    await over
  }
}
