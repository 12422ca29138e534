// Moments as phones write and read them, in the time zone of the service.

const two = (n: number) => String(n).padStart(2, '0')

/** YYYY-MM-DD, empty for none. */
export const dateText = (time: Date | null) => (time ? `${time.getFullYear()}-${two(time.getMonth() + 1)}-${two(time.getDate())}` : '')
/** YYYY-MM-DD hh:mm:ss, empty for none. */
export const timeText = (time: Date | null) =>
  time ? `${dateText(time)} ${two(time.getHours())}:${two(time.getMinutes())}:${two(time.getSeconds())}` : ''
/** As people are told of it: 1月2日9:00. */
export const momentText = (time: Date) => `${time.getMonth() + 1}月${time.getDate()}日${time.getHours()}:${two(time.getMinutes())}`
/** Unix seconds, 0 for none. */
export const seconds = (time: Date | null) => (time ? Math.floor(time.getTime() / 1000) : 0)

/** As people and pickers write it, the time being optional. */
const written = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?:[ T]+(\d{1,2}):(\d{1,2})(?::(\d{1,2}))?)?$/

/** What a text such as "2024-03-5 " or a number of seconds means: null for nothing, undefined where it is no date. */
export function readTime(value: unknown): Date | null | undefined {
  const text = String(value ?? '').trim()
  if (!text || text === '0') return null
  if (/^\d{9,11}$/.test(text)) return new Date(Number(text) * 1000)
  const [year, month, day, ...time] = (written.exec(text) ?? []).slice(1).map(part => Number(part ?? 0))
  if (!year || !month || !day) return undefined
  const [hours = 0, minutes = 0, second = 0] = time
  const date = new Date(year, month - 1, day, hours, minutes, second)
  return date.getMonth() === month - 1 && hours < 24 && minutes < 60 && second < 60 ? date : undefined
}
