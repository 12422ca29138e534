// How what an app sends is read. The phone sends numbers as text at times, and empty text where nothing was typed.
import type { Id } from '@velmora/contract/wire'
import { z } from 'zod'
import { dateText, readTime, timeText } from './dates'

const blank = (value: unknown) => value === '' || value === null || value === undefined

export const wrongNumber = '请输入正确的数值'

const whole = z.coerce.number(wrongNumber).int(wrongNumber)
/** What a column for counts holds. */
const largest = 2 ** 31 - 1

export const id = whole.positive(wrongNumber).max(Number.MAX_SAFE_INTEGER, wrongNumber)
/** The id of something that need not be chosen: nothing is null. */
export const optionalId = z.preprocess(value => (blank(value) || value === 0 || value === '0' ? null : value), id.nullable())
/** A field that need not be sent: empty text stands for nothing. */
export const maybe = <T extends z.ZodType>(inside: T) => z.preprocess(value => (blank(value) ? undefined : value), inside.optional())
/** A field that must not be left empty. */
export const filled = <T extends z.ZodType>(inside: T, message: string) =>
  z
    .unknown()
    .refine(value => !blank(value), message)
    .pipe(inside)
/** A figure that need not be given: nothing is null. */
export const orNull = <T extends z.ZodType>(inside: T) => z.preprocess(value => (blank(value) ? null : value), inside.nullable())
/** How many; nothing counts as 0. */
export const count = z.preprocess(value => (blank(value) ? 0 : value), whole.min(0, wrongNumber).max(largest, wrongNumber))
/** How many days, or minutes: a hundred years are within every date. */
export const days = count.pipe(z.number().max(36_500, wrongNumber))
/** How many of a thing are sold, used or left. */
export const units = count.pipe(z.number().max(99_999, wrongNumber))
export const flag = z.preprocess(value => (blank(value) ? 0 : value), z.coerce.number().pipe(z.union([z.literal(0), z.literal(1)])))

/** One of the numbers that `codes.ts` names. */
export const code = <T extends number>(codes: Record<string, T>, message?: string) =>
  z.coerce.number().pipe(z.literal(Object.values(codes), message))

/** One of these numbers, where `codes.ts` has no names for them. */
export const oneOf = <T extends number>(...numbers: T[]) => z.coerce.number().pipe(z.literal(numbers))
export const oneOrTwo = oneOf(1, 2)
/** A switch that travels as 1 for off and 2 for on. */
export const onOff = oneOrTwo

const amount = (sign: string) =>
  z.preprocess(
    value => (blank(value) ? '0' : String(value).trim()),
    z
      .string()
      .regex(new RegExp(`^${sign}(?=\\.?\\d)\\d{0,10}(\\.\\d{0,2}0*)?$`), wrongNumber)
      .transform(text => Number(text).toFixed(2)),
  )
/** An amount, never negative; nothing counts as 0. */
export const money = amount('')
export const signedMoney = amount('-?')

/** The message is for what is missing, unless it names both ends. */
const ofLength = (max: number, min: number, message?: string) =>
  z
    .string()
    .min(min, message)
    .max(max, min > 1 ? message : `最多输入${max}个字`)

export const text = (max: number, min = 0, message?: string) =>
  z.preprocess(value => (value === null || value === undefined ? '' : wellFormed(String(value)).trim()), ofLength(max, min, message))

/** A text as it was typed, blanks at its ends included. */
export const typed = (max: number, min = 0, message?: string) =>
  z.preprocess(value => wellFormed(String(value ?? '')), ofLength(max, min, message))

/** A figure as settings keep it: nothing typed and 0 are the same. */
export const figureText = (figure: string | number | null) => (Number(figure) ? String(Number(figure)) : '')

const dated = (write: (time: Date) => string) =>
  z.preprocess((value, context) => {
    const time = readTime(value)
    if (time === undefined) context.addIssue({ code: 'custom', message: '日期有误' })
    return time ? write(time) : null
  }, z.string().nullable())
/** A day as "2027-01-31", a moment as "2027-01-31 08:30:00", however they were written; nothing is null. */
export const day = dated(dateText)
export const moment = dated(timeText)
/** A day or a moment that must be given. */
export const given = (time: typeof day, message?: string) => time.pipe(z.string(message))
/** A day, or empty text. */
export const dayText = day.transform(date => date ?? '')

/** A password that is to be checked: taken exactly as it was typed. */
export const password = z.string().max(200)
/** A mobile phone's number. */
export const mobile = text(20).pipe(z.string().regex(/^1\d{10}$/, '手机号不正确'))

/** A list; more lines than any screen sends are refused before they are read. Lists of chosen ids name a larger number. */
export const lines = <T extends z.ZodType>(line: T, most = 500) =>
  z
    .custom<z.input<T>[]>(value => Array.isArray(value) && value.length <= most, {
      error: ({ input }) => (Array.isArray(input) ? `一次最多${most}条` : '数据格式有误'),
    })
    .pipe(z.array(line))
/** The whole catalogue, or all members, may be chosen at once. */
export const chosenIds = lines(id, 100_000)

/** Of a text that joins them by ",". */
export const readIds = (text: string | Id = ''): Id[] => [...new Set(String(text).split(',').map(Number).filter(Boolean))]
export const joinedIds = text(20_000).pipe(z.string().regex(/^(\d{1,15}(,\d{1,15})*)?$/, '数据格式有误'))

/** Without what no column can hold: NUL, and halves of a pair. */
const wellFormed = (text: string) => text.replaceAll('\0', '').toWellFormed()

/** The same for all texts within. In one pass: everybody waits for it. */
function clean(value: unknown): unknown {
  if (typeof value === 'string') return wellFormed(value)
  if (Array.isArray(value)) return value.map(clean)
  if (value && typeof value === 'object')
    for (const [key, held] of Object.entries(value)) (value as Record<string, unknown>)[key] = clean(held)
  return value
}

/** What a JSON text held, where it may hold such texts. */
export const cleanJson = <T>(text: string, parsed: T): T =>
  /\\u(0000|d[89a-f])/i.test(text) || !text.isWellFormed() ? (clean(parsed) as T) : parsed

/** A record or a list inside a text field. */
export const json = <T extends z.ZodType>(inside: T, otherwise: z.input<T>) =>
  z.preprocess((value, context) => {
    if (typeof value !== 'string') return value ?? otherwise
    if (!value) return otherwise
    try {
      return cleanJson(value, JSON.parse(value))
    } catch {
      context.addIssue({ code: 'custom', message: '数据格式有误' })
      return otherwise
    }
  }, inside)

export const page = {
  page: z.preprocess(value => (blank(value) ? 1 : value), whole.min(1).max(largest)),
  /** Whoever wants more gets this many, and the true total. */
  limit: z.preprocess(
    value => (blank(value) ? 30 : value),
    whole.min(1).transform(limit => Math.min(limit, 1000)),
  ),
}
