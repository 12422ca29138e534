// What the service writes to people. Providers send approved texts only, so each has a name, and gaps for what differs.

/** At the end of whatever advertises or greets, and of nothing else. A link in front of it would go on with it, but for a blank. */
export const withOptOut = (text: string) => `${text}${/[./][!-~]*$/.test(text) ? ' ' : ''}拒收请回复R`

/** As the SMS provider approves them: each gap once, and words between two of them. */
export const smsTexts = {
  // Of these no provider approves more than one gap.
  code_register: '您正在注册账号，验证码{code}，5分钟内有效。请勿告诉他人。',
  code_resetpwd: '您正在找回密码，验证码{code}，5分钟内有效。请勿告诉他人。',
  code_bind: '您正在绑定手机号，验证码{code}，5分钟内有效。请勿告诉他人。',
  code_changemobile: '您正在修改手机号，验证码{code}，5分钟内有效。请勿告诉他人。',
  purchase: '尊敬的{name}，您在{store}有一笔{purchase}，储值余额{balance}元。如有疑问请联系门店。',
  coupons: '{store}送您{coupons}，已放入您的账户，欢迎到店使用。拒收请回复R',
  claim: '{store}送您{coupons}，自{start}至{end}可在门店公众号领取。拒收请回复R',
  activity: '{store}的“{item}”享{terms}，自{start}至{end}在公众号参加。拒收请回复R',
  offer: '{store}优惠：消费满{full}元{gain}，自{start}至{end}有效。拒收请回复R',
  birthday: '尊贵的{store}会员{name}，今天是您的生日，{host}携全体员工祝您生日快乐，愿所有的欢乐和喜悦不断涌向您的窗前！拒收请回复R',
} as const

const texts = {
  ...smsTexts,
  notice: '{title}\n{content}',
  car_upkeep: '{store}提醒您：{car}该做保养了，欢迎预约到店。',
  car_issue: '{store}提醒您：检修{car}时发现{found}，请与门店联系。',
} as const

type Texts = typeof texts
type Gaps<Text extends string> = Text extends `${string}{${infer Gap}}${infer Rest}` ? Gap | Gaps<Rest> : never

export interface Template {
  name: keyof Texts
  values: Record<string, string>
}

export interface FilledText {
  text: string
  template: Template
}

/** What a gap of an SMS holds: with more in one of them it reaches nobody. */
export const gapOfSms = 35

/** As much of a text as there is room for, without half of a sign at its end. */
export const shortened = (text: string, most: number) =>
  text.length > most ? `${text.slice(0, most - 1).replace(/[\ud800-\udbff]$/, '')}…` : text

/** Without the signs that no SMS takes, such as those in names from WeChat. No gap may be empty. */
const plain = (text: string) => text.replace(/[【】\u2500-\u27bf\p{Extended_Pictographic}]|\u200d|\ufe0f/gu, '').trim() || '朋友'

/** One of our texts with its gaps filled, as a message takes it. */
export function filledText<Name extends keyof Texts>(name: Name, given: Record<Gaps<Texts[Name]>, string>): FilledText {
  const values: Record<string, string> = { ...given }
  if (name in smsTexts) for (const gap in values) values[gap] = shortened(plain(values[gap]!), gapOfSms)
  return { text: texts[name].replace(/{(\w+)}/g, (_, gap: string) => values[gap]!), template: { name, values } }
}
