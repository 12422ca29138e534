import type { Call, Flag } from '../wire'

/** What receipts of a store say, and whether one is printed after each sale. */
export interface PrintSettings {
  print_switch: Flag
  name_switch: Flag
  integral_switch: Flag
  worker_switch: Flag
  mobile_switch: Flag
  address_switch: Flag
  qrcode_switch: Flag
  money_switch: Flag
  number_switch: Flag
  remark_switch: Flag
  /** The width of the paper in millimetres, as text. */
  specs: string
  /** The name of the store's printer. */
  printer: string
  /** Above the receipt, in place of the store's name. */
  title: string
  /** Below it. */
  endnote: string
}

export interface PrintSettingCalls {
  '/print/info': Call<undefined, PrintSettings>
  /** Fields that are left out stay as they are. */
  '/print/save': Call<Partial<PrintSettings>>
  /** Where the printer answers that stands in for real ones; empty where there is none. */
  '/print/sandbox': Call<undefined, { address: string }>
}
