// What the service writes to people. Providers send approved texts only, so each has a name, and gaps for what differs.
const texts = {
  // Of these no provider approves more than one gap.
  code_register: '您正在注册账号，验证码{code}，5分钟内有效。请勿告诉他人。',
  code_resetpwd: '您正在找回密码，验证码{code}，5分钟内有效。请勿告诉他人。',
  code_bind: '您正在绑定手机号，验证码{code}，5分钟内有效。请勿告诉他人。',
  code_changemobile: '您正在修改手机号，验证码{code}，5分钟内有效。请勿告诉他人。',
  purchase: '尊敬的{name}，您在{store}{purchase}，储值余额{balance}元。如有疑问请联系门店。',
  coupons: '{store}送您{coupons}，已放入您的账户，欢迎到店使用。',
  claim: '{store}送您{coupons}，{start}至{end}可在门店公众号领取。',
  activity: '{store}{event}：“{item}”{terms}，{start}至{end}可在门店公众号参加。',
  offer: '{store}优惠：消费满{full}元{gain}，{start}至{end}有效。',
  birthday: '尊贵的{store}会员{name}，今天是您的生日，{store}携全体员工祝您生日快乐，愿所有的欢乐和喜悦不断涌向您的窗前！',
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

/** One of our texts with its gaps filled, as a message takes it. */
export function filledText<Name extends keyof Texts>(name: Name, values: Record<Gaps<Texts[Name]>, string>): FilledText {
  const text = texts[name].replace(/{(\w+)}/g, (_, gap: string) => (values as Record<string, string>)[gap]!)
  return { text, template: { name, values } }
}
