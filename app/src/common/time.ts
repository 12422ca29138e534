// Times as screens show and compare them.

const two = (n: number) => String(n).padStart(2, '0')

/**
 * What remains until a moment: "3天", "5小时", "12分钟", 0 when it has passed.
 * With less than three minutes left there is no value, which counts as passed too.
 */
export function intervalTime(target: number | string, now?: number, numeric?: number): number | string | undefined {
  const text = String(target).trim()
  const at = Number.isNaN(Number(text)) ? Date.parse(text.replace(/-/g, '/')) / 1000 : Number(text)
  const left = at - (Number(now) || Math.floor(Date.now() / 1000))
  if (left <= 0) return 0
  if (left >= 86_400) return numeric === 1 ? Math.floor(left / 86_400) : `${Math.floor(left / 86_400)}天`
  if (!(left >= 180)) return undefined
  if (numeric === 1) return 0
  return left < 3600 ? `${Math.floor(left / 60)}分钟` : `${Math.floor(left / 3600)}小时`
}

type Parts = [year: number, month: string, day: string, hours: string, minutes: string, seconds: string]

/** A moment in seconds or milliseconds as text, or as its parts. */
export function timestampToTime(time: number | string, format: 'str' | 'ymd' | 'ymdhm'): string
export function timestampToTime(time: number | string, format?: string): Parts
export function timestampToTime(time: number | string, format?: string): string | Parts {
  const whole = Math.trunc(Number(time))
  const date = new Date(whole < 90_000_000_000 ? whole * 1000 : whole)
  const year = date.getFullYear()
  const [month, day, hours, minutes, seconds] = [
    date.getMonth() + 1,
    date.getDate(),
    date.getHours(),
    date.getMinutes(),
    date.getSeconds(),
  ].map(two) as [string, string, string, string, string]
  if (format === 'ymd') return `${year}-${month}-${day}`
  if (format === 'ymdhm') return `${year}-${month}-${day} ${hours}:${minutes}`
  if (format === 'str') return `${year}-${month}-${day} ${hours}:${minutes}:${seconds}`
  return [year, month, day, hours, minutes, seconds]
}

/** Today's month and day, for date wheels. */
export function geDAtaymTime(): [string, string] {
  const today = new Date()
  return [two(today.getMonth() + 1), two(today.getDate())]
}

/** The years that date wheels offer. */
export function geDAtay(): [number, number] {
  return [2010, new Date().getFullYear()]
}
