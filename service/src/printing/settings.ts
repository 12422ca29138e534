// What receipts say, and whether they are printed.
import type { PrintSettingCalls, PrintSettings } from '@velmora/contract/printing/settings'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { flag, text } from '../platform/input'
import { readSetting, saveSetting } from '../platform/settings'

const unset: PrintSettings = {
  print_switch: 0,
  name_switch: 1,
  integral_switch: 1,
  worker_switch: 1,
  mobile_switch: 1,
  address_switch: 1,
  qrcode_switch: 0,
  money_switch: 0,
  number_switch: 0,
  remark_switch: 0,
  specs: '58',
  printer: '',
  title: '',
  endnote: '',
}

const input = z
  .object({
    print_switch: flag,
    name_switch: flag,
    integral_switch: flag,
    worker_switch: flag,
    mobile_switch: flag,
    address_switch: flag,
    qrcode_switch: flag,
    money_switch: flag,
    number_switch: flag,
    remark_switch: flag,
    specs: text(3).pipe(z.string().regex(/^\d{2,3}$/, '请输入正确的纸张宽度')),
    printer: text(100),
    title: text(50),
    endnote: text(500),
  } satisfies Record<keyof PrintSettings, unknown>)
  .partial()

export default calls<PrintSettingCalls>({
  '/print/info': { run: shop => readSetting(shop, 'print', unset) },
  '/print/save': {
    writes: true,
    right: 'printSetting',
    input,
    run: async (shop, changes) => (await saveSetting(shop, 'print', changes), null),
  },
  '/print/sandbox': {
    steps: async ({ transact, outside }) => {
      const store = await transact(async shop => shop.store)
      return { address: (await outside.printer?.(store)) ?? '' }
    },
  },
})
