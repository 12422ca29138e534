// What a licence plate looks like as text.
import { provinces } from '@/components/forms/provinces'

/** Neither I nor O stands behind the letter of the town: they would be taken for figures. */
const any = '[A-HJ-NP-Z0-9]'
const forms = [
  // Electric cars: green, with one character more.
  `[${provinces}][A-Z](?:[A-HJK]${any}\\d{4}|\\d{5}[A-HJK])`,
  // Trailers, learners, police, consulates, and cars from Hong Kong and Macau.
  `[${provinces}][A-Z]${any}{4}[挂学警领港澳]`,
  `[${provinces}][A-Z]${any}{5}`,
  `[${provinces}]\\d{5,6}领`,
  '使\\d{6}',
]
const plate = new RegExp(`(?:${forms.join('|')})(?![A-Z0-9])`)

/** The plate in what was read, if there is one. */
export function plateIn(read: string): string | undefined {
  const text = read.toUpperCase().replace(/[^A-Z0-9\p{Script=Han}]/gu, '')
  const serial = text.replace(/(?<=\p{Script=Han}[A-Z0-9]+)[IO]/gu, one => (one === 'I' ? '1' : '0'))
  return (plate.exec(serial) ?? plate.exec(text))?.[0]
}
