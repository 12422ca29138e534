// A store's own account with the payment provider: the application, its review and its papers.
import type { Id, JsonText } from '../wire'

/** 0 an enterprise, 1 an individual business, 2 a person. */
export type MerchantKind = 0 | 1 | 2

/** What is applied with. A person sends neither licence nor company. */
export interface ApplicationForm {
  merMode: MerchantKind
  merLic?: string
  merName: string
  businName: string
  merType: string
  merArea: string
  merAddr: string
  businBegtime: string
  businEndtime: string
  employeeNum?: number
  merLegal: string
  /** First and last day as "2027.01.31"; "2039.01.01" ends what has no end. */
  legalValidity: JsonText<string[]>
  legalPhone: string
  businScope: string
  capital: string
  bankName: string
  bankCode: string
  account: string
  accName: string
  /** "00" to a person's bank card, "10" to the company's account. */
  accType?: '00' | '10'
  accPhone?: string | null
  licValidity?: JsonText<string[]>
  legalCode: string
  licAddr?: string
  licArea?: JsonText<string[]>
}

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

export interface StoredPicture {
  picMode: string
  /** Its address, which expires. */
  image: string
  fileId: Id
}
