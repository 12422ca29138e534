// A store's own account with the payment provider: the application, its review and its papers.
import type { Call, Id, JsonText } from '../wire'

export const MerchantKind = { enterprise: 0, business: 1, person: 2 } as const
export type MerchantKind = (typeof MerchantKind)[keyof typeof MerchantKind]

/** Who is paid: a person's bank card, or the company's account. */
export const SettlementType = { person: '00', company: '10' } as const
export type SettlementType = (typeof SettlementType)[keyof typeof SettlementType]

/** The last day of what has no end. */
export const noEnd = '2039.01.01'

/** Whether a paper names a first and a later last day, as "2027.01.31". */
export const isValidity = ([start = '', end = '']: string[]) => [start, end].every(day => /^\d{4}\.\d{2}\.\d{2}$/.test(day)) && start < end

/** What is applied with. A person sends neither licence nor company. */
export interface MerchantApplicationForm {
  merMode: MerchantKind
  merLic?: string
  merName: string
  businName: string
  merType: string
  merArea?: string
  merAddr: string
  businBegtime: string
  businEndtime: string
  /** The size of the company: 1 up to 50 people, 2 up to 100, 3 more. */
  employeeNum?: number
  merLegal: string
  /** The first and the last day, as "2027.01.31". */
  legalValidity: JsonText<string[]>
  legalPhone: string
  businScope: string
  /** In 10,000 yuan. */
  capital: string
  bankName: string
  bankCode: string
  account: string
  accName: string
  accType?: SettlementType
  accPhone?: string | null
  licValidity?: JsonText<string[]>
  legalCode: string
  licAddr?: string
  /** Codes from the province down. */
  licArea?: JsonText<string[]>
}

/** A picture that an application needs, by the provider's code for it. */
export interface PictureKind {
  picMode: string
  picName: string
}

// oxfmt-ignore
const names = {
  '01': '身份证人像面', '02': '身份证国徽面', '05': '营业执照', '06': '收银台', '07': '内部环境照',
  '08': '营业场所门头照', '09': '门牌号', '13': '开户许可证', '14': '银行卡', '15': '清算授权书',
}
const kinds = (...codes: (keyof typeof names)[]): PictureKind[] => codes.map(picMode => ({ picMode, picName: names[picMode] }))

const ofBusiness = ['01', '02', '05', '06', '07', '08', '09'] as const

/** Without a letter, a business is paid to its owner's own card only. */
export const businessPictures = (accType: SettlementType, withLetter: boolean): PictureKind[] =>
  accType === SettlementType.company ? kinds(...ofBusiness, '13') : kinds(...ofBusiness, '14', ...(withLetter ? (['15'] as const) : []))

/** The same code means another picture here. */
export const personPictures: PictureKind[] = [
  ...kinds('01', '02', '06', '07', '08'),
  { picMode: '09', picName: '负责人门口手持身份证' },
  ...kinds('14'),
  { picMode: '11', picName: '租赁协议-1' },
]

/** Further pages of the lease, which need not be there. */
export const furtherPages: PictureKind[] = [
  { picMode: '11', picName: '租赁协议-2' },
  { picMode: '11', picName: '租赁协议-3' },
]

export interface StoredPicture {
  picMode: string
  /** Its address, which expires. */
  image: string
  fileId: Id
}

export interface MerchantApplication {
  /** As it was sent last. */
  pre_content: MerchantApplicationForm
  images: StoredPicture[]
}

/** 5 waits for the signature, "X" and 1 refused, 3 in review, 0 open. */
export type MerchantAuditStatus = 5 | 'X' | 1 | 3 | 0

/** What the provider calls the store once its account is open. */
export interface MerchantNumbers {
  bangdingcommercode: string
  termMercode: string
  username: string
}

/** Codes by which the owner proves to the wallets who he is. */
export interface VerificationCodes {
  alipayCertUrl: string
  wechatCertUrl: string
}

export interface MerchantReview {
  /** "0000" when the provider answered; empty while nobody has applied. */
  retCode: string
  retMsg: string
  auditStatus?: MerchantAuditStatus
  auditMsg: string
  sysInfo?: JsonText<MerchantNumbers[]>
  funcInfo?: JsonText<VerificationCodes[]>
}

/** A trade, and what belongs to it. */
export interface Trade {
  mcc_id: string
  mcc_name: string
  children: Trade[]
}

export interface Region {
  yl_code: string
  yl_name: string
  /** The regions that it lies in. */
  yl_pr_name: string
  children: Region[]
}

export interface BankBranch {
  zfxt_cyzqc: string
  zfxt_hh: string
}

export interface MerchantAccountCalls {
  /** Nothing when the store never applied. */
  '/mch/info': Call<undefined, MerchantApplication | null>
  '/mch/checkResult': Call<undefined, MerchantReview>
  '/mch/toContract': Call<undefined, { contractUrl: string }>
  '/mch/create': Call<MerchantApplicationForm>
  '/mch/mcc': Call<undefined, Trade[]>
  '/mch/area': Call<undefined, Region[]>
  '/mch/bankNumber': Call<{ name: string }, BankBranch[]>
  '/mch/deleteImage': Call<{ id: Id }>
}
