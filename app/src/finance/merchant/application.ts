// What an application for a payment account asks: its fields with their rules, and the way to the service and back.
import {
  isValidity,
  MerchantKind,
  noEnd,
  SettlementType,
  type MerchantApplicationForm,
  type StoredPicture,
} from '@velmora/contract/finance/merchant-account'
import { jsonText } from '@velmora/contract/wire'

/** From when until when, as "2027-01-31". */
interface Validity {
  start: string
  end: string
  isLongTerm: boolean
}

const texts = {
  merLic: '',
  merName: '',
  businName: '',
  merType: '',
  merAddr: '',
  merLegal: '',
  legalPhone: '',
  businScope: '',
  capital: '',
  bankName: '',
  bankCode: '',
  account: '',
  accPhone: '',
  legalCode: '',
  licAddr: '',
}
type TextName = keyof typeof texts

const validity = (): Validity => ({ start: '', end: '', isLongTerm: false })

/** What stands in the form. */
export const newForm = () => ({
  ...texts,
  employeeNum: 1,
  accType: SettlementType.person as SettlementType,
  /** Codes from the province down. */
  merArea: [] as string[],
  licArea: [] as string[],
  legalValidity: validity(),
  licValidity: validity(),
})
type SubmitForm = ReturnType<typeof newForm>

interface Rule {
  message: string
  obeys(text: string): boolean
}
const required = (message: string): Rule => ({ message, obeys: text => text !== '' })
const length = (min: number, max: number, what: string): Rule => ({
  message: `${what}长度在${min} 到 ${max} 个字符`,
  obeys: text => [...text].length >= min && [...text].length <= max,
})
const pattern = (like: RegExp, message: string): Rule => ({ message, obeys: text => like.test(text) })

export type Field =
  | {
      kind: 'text'
      name: TextName
      label: string
      placeholder: string
      rules: Rule[]
      keypad?: 'tel' | 'digit' | 'number'
      most?: number
      unit?: string
    }
  | { kind: 'region'; name: 'merArea' | 'licArea'; label: string; placeholder: string }
  | { kind: 'validity'; name: 'legalValidity' | 'licValidity'; label: string; message: string }
  | { kind: 'trade' | 'size' | 'settlement' | 'holder' | 'branch'; label: string }

const text = (name: TextName, label: string, placeholder: string, rules: Rule[] = [required(placeholder)], extra: object = {}): Field => ({
  kind: 'text',
  name,
  label,
  placeholder,
  rules,
  ...extra,
})

const trade: Field = { kind: 'trade', label: '商户类型' }
const branch: Field = { kind: 'branch', label: '开户行名称' }
const area: Field = { kind: 'region', name: 'merArea', label: '所在区域', placeholder: '请选择所在区域' }
const tradingName = text('businName', '经营名称', '请输入经营名称', [required('请输入经营名称'), length(2, 50, '经营名称')])
const address = text('merAddr', '详细地址', '请输入详细地址', [required('请输入详细经营地址'), length(10, 100, '详细经营地址')])
const scope = text('businScope', '主营业务', '请输入主营业务', [required('请输入主营业务'), length(2, 50, '经营范围')])

/** Whoever answers for the business, and his paper. */
const owner = (name: string, who: string): Field[] => [
  text('merLegal', name, `请输入${name}`, [required('请输入姓名')]),
  text('legalPhone', '手机号', `请输入${who}手机号`, [required('请输入手机号')], { keypad: 'tel', most: 20 }),
  text(
    'legalCode',
    '证件号码',
    `请输入${who}证件号码`,
    [required('请输入证件号'), pattern(/^(\d{15}|\d{17}[\dXx])$/, '证件号格式不正确')],
    { most: 18 },
  ),
  { kind: 'validity', name: 'legalValidity', label: '证件有效期', message: `请选择${who}证件有效期` },
]

const account = (label: string, placeholder: string) =>
  text('account', label, placeholder, [required('请输入银行卡号')], { keypad: 'digit', most: 40 })

const isPerson = (kind: MerchantKind) => kind === MerchantKind.person

/** The fields from the top down. */
export function fieldsOf(kind: MerchantKind, accType: SettlementType): Field[] {
  if (isPerson(kind))
    return [
      tradingName,
      trade,
      scope,
      area,
      address,
      ...owner('负责人姓名', '负责人'),
      account('结算卡号', '请输入银行卡号'),
      { kind: 'holder', label: '开户人姓名' },
      branch,
    ]
  const toPerson = accType === SettlementType.person
  return [
    tradingName,
    text('merName', '营业执照名称', '请输入营业执照名称', [required('请输入营业执照名称'), length(2, 50, '营业执照名称')]),
    trade,
    area,
    address,
    ...(kind === MerchantKind.enterprise ? [{ kind: 'size', label: '公司规模' } as const] : []),
    ...owner('法人姓名', '法人'),
    text('merLic', '工商注册号', '请输入工商注册号/统一社会信用码'),
    { kind: 'validity', name: 'licValidity', label: '营业执照有效期', message: '请选择营业执照有效期' },
    { kind: 'region', name: 'licArea', label: '注册地址', placeholder: '请选择注册地址所在区域' },
    text('licAddr', '详细地址', '请输入注册地址详细地址', [required('请输入营业执照详细地址'), length(10, 50, '营业执照地址')]),
    scope,
    text('capital', '注册资本', '请输入注册资本', undefined, { keypad: 'number', most: 10, unit: '万元' }),
    { kind: 'settlement', label: '结算类型' },
    toPerson ? account('结算卡号', '请输入银行卡号') : account('对公账号', '请输入对公账号'),
    { kind: 'holder', label: toPerson ? '开户人姓名' : '公司名称' },
    ...(toPerson
      ? [
          text('accPhone', '开户人手机', '请输入银行预留手机号', [required('请输入手机号'), pattern(/^1[3-9]\d{9}$/, '手机号格式不正确')], {
            keypad: 'tel',
            most: 11,
          }),
        ]
      : []),
    branch,
  ]
}

/** It is never typed: the account belongs to the owner, or to the company. */
export const holderOf = (kind: MerchantKind, { accType, merLegal, merName }: SubmitForm) =>
  isPerson(kind) || accType === SettlementType.person ? merLegal : merName

const daysOf = ({ start, end, isLongTerm }: Validity) => [start.replaceAll('-', '.'), isLongTerm ? noEnd : end.replaceAll('-', '.')]

export const isComplete = (validity: Validity) => isValidity(daysOf(validity))

/** What is sent, each field in its place. */
export function bodyOf(kind: MerchantKind, form: SubmitForm): MerchantApplicationForm {
  const { merLic, merName, businName, merType, merAddr, employeeNum, merLegal, legalPhone, businScope, capital } = form
  const { bankName, bankCode, account, accType, accPhone, legalCode, licAddr } = form
  const always = { businBegtime: '00:00', businEndtime: '23:59' }
  const merArea = form.merArea.at(-1)
  const legalValidity = jsonText(daysOf(form.legalValidity))
  const accName = holderOf(kind, form)
  if (isPerson(kind)) {
    const payout = { bankName, bankCode, account, accName }
    // oxfmt-ignore
    return { merMode: kind, merName: `商户_${merLegal}`, businName, merType, merArea, merAddr, ...always, legalCode, legalValidity, businScope, capital: '-', merLegal, legalPhone, ...payout }
  }
  const licValidity = jsonText(daysOf(form.licValidity))
  const payout = { bankName, bankCode, account, accName, accType, accPhone: accType === SettlementType.person ? accPhone : null }
  // oxfmt-ignore
  return { merMode: kind, merLic, merName, businName, merType, merArea, merAddr, ...always, employeeNum, merLegal, legalValidity, legalPhone, businScope, capital, ...payout, licValidity, legalCode, licAddr, licArea: jsonText(form.licArea) }
}

function readDays(text: string | undefined): Validity {
  const [start = '', end = ''] = (JSON.parse(text || '[]') as string[]).map(day => day.replaceAll('.', '-'))
  const isLongTerm = end === noEnd.replaceAll('.', '-')
  return { start, end: isLongTerm ? '' : end, isLongTerm }
}

/** Shows a stored application again. The branch must be chosen anew. */
export function echoOldSubmitForm(form: SubmitForm, stored: Partial<MerchantApplicationForm>) {
  for (const name of Object.keys(texts) as TextName[]) form[name] = stored[name] || form[name]
  form.bankCode = ''
  form.employeeNum = stored.employeeNum || form.employeeNum
  form.accType = stored.accType || form.accType
  form.merArea = stored.merArea ? [stored.merArea] : []
  form.licArea = JSON.parse(stored.licArea || '[]') as string[]
  form.legalValidity = readDays(stored.legalValidity)
  form.licValidity = readDays(stored.licValidity)
}

export interface CertificatePicture {
  picMode: string
  picName: string
  picImageUrl: string
  fileId: number | ''
}

/** Puts the stored pictures into the slots of their codes, one after another where several bear the same. */
export function echoPictures(slots: CertificatePicture[], stored: StoredPicture[]) {
  const left = [...stored]
  for (const slot of slots) {
    const at = left.findIndex(({ picMode }) => picMode === slot.picMode)
    if (at < 0) continue
    const [{ image, fileId }] = left.splice(at, 1) as [StoredPicture]
    Object.assign(slot, { picImageUrl: image, fileId })
  }
}
