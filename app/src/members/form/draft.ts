// A member as forms edit him.
import type { CustomField } from '@velmora/contract/members/fields'
import type { MemberForm, MemberRecord, OnOff } from '@velmora/contract/members/profile'
import { jsonText, type Flag, type Id } from '@velmora/contract/wire'
import { changed } from '@/components/forms/changed'
import { timestampToTime } from '@/platform/time'

export interface MemberDraft {
  name: string
  mobile: string
  avatar: string
  card_number: string
  password_open: OnOff
  password: string
  is_autograph: OnOff
  gender: '' | '1' | '2'
  birthday_type: Flag
  birthday: string
  /** The pickers fill these in. */
  parent_id: Id | ''
  parent_name: string
  level_id: Id | ''
  level_name: string
  remark: string
  car_number: string
  /** Further plates. */
  car_numbers: string[]
  insure_expire: string
  insure_remind: number | string
}

export const newMember = (known: Partial<MemberDraft> = {}): MemberDraft => ({
  name: '',
  mobile: '',
  avatar: '',
  card_number: '',
  password_open: 1,
  password: '',
  is_autograph: 1,
  gender: '',
  birthday_type: 0,
  birthday: '',
  parent_id: '',
  parent_name: '',
  level_id: '',
  level_name: '',
  remark: '',
  car_number: '',
  car_numbers: [],
  insure_expire: '',
  insure_remind: 30,
  ...known,
})

/** What a search that found nobody says of a newcomer: his number, his name, or else his plate. */
export function soughtMember(text: string): Partial<MemberDraft> {
  if (/^\d{11}$/.test(text)) return { mobile: text }
  return /\d/.test(text) ? { car_number: text } : { name: text }
}

export function draftOf(user: MemberRecord): MemberDraft {
  const { name, mobile, avatar, card_number, password_open, is_autograph, gender, birthday_type, remark, car_number, insure_remind } = user
  return {
    name,
    mobile,
    avatar,
    card_number,
    password_open,
    is_autograph,
    gender,
    birthday_type,
    remark,
    car_number,
    insure_remind,
    password: '',
    birthday: user.birthday_date,
    parent_id: user.parent_id ?? '',
    parent_name: user.parent.name ?? '',
    level_id: user.level_id ?? '',
    level_name: user.level.name ?? '',
    car_numbers: user.car_numbers.split(',').filter(plate => plate && plate !== car_number),
    insure_expire: user.insure_expire ? timestampToTime(user.insure_expire, 'ymd') : '',
  }
}

type Sent = { [Key in keyof MemberForm]?: MemberForm[Key] | '' }

function sentOf({ parent_name: _, level_name: __, insure_remind, car_numbers, ...plain }: MemberDraft): Sent {
  return { ...plain, car_numbers: car_numbers.join(','), insure_remind: Number(insure_remind) || 0 }
}

/** What is sent: of a member who exists, only what was changed here. Something else may have changed since the form was opened. */
export function changesOf(now: MemberDraft, fields: CustomField[], before?: { user: MemberDraft; fields: CustomField[] }): Sent {
  const typed = fields.filter(({ id, value }) => (value ?? '') !== (before?.fields.find(field => field.id === id)?.value ?? ''))
  return {
    ...changed(sentOf(now), before && sentOf(before.user)),
    ...(typed.length && { field: jsonText(typed.map(({ id, value }) => ({ id, value }))) }),
  }
}

/** Whether a plate can be one; none is fine. */
export const wrongPlate = (plate: string) => plate !== '' && ![7, 8].includes([...plate].length)
