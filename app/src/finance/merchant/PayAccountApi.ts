// Every call of a store's application for its own payment account, but for its pictures.
import { posts } from '@/api/catalogue'

export const PayAccountApi = {
  mchMerInfo: posts('/mch/info'),
  checkResult: posts('/mch/checkResult'),
  toContract: posts('/mch/toContract'),
  mchCreate: posts('/mch/create'),
  mchMccList: posts('/mch/mcc'),
  mchAreaList: posts('/mch/area'),
  mchBankNumber: posts('/mch/bankNumber'),
  deleteImage: posts('/mch/deleteImage'),
  // Parts of an application, sent one by one.
  mchMerInfoSave: posts('/mch/merInfo'),
  mchLicInfoSave: posts('/mch/licInfo'),
  mchAccInfoSave: posts('/mch/accInfo'),
  mchPlusInfoSave: posts('/mch/plusInfo'),
}
