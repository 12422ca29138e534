import type { PrintSettings } from '@velmora/contract/printing/settings'
import type { PrintElement } from '../paper/renderer'
import { ReceiptTemplateElements as elements } from './elements'
import type { FieldName } from './fields'
import type { Receipt } from './getPrint'

/** The receipt from top to bottom, as the store wants it. Lines without a value are left out. */
export const LogTemplate = (settings: PrintSettings, { list, tem }: Receipt) => ({
  getTemplate(): PrintElement[] {
    const row = (text: string, names: FieldName | FieldName[], look = { align: 0, size: 1 }): PrintElement[] => {
      const values = [names].flat().map(name => String(list[name] ?? ''))
      if (!values.some(value => value.trim())) return []
      return [{ tpl: 'row', ...look, text: text.split('{}').reduce((line, part, place) => line + values[place - 1] + part) }]
    }
    const { logTitle, hr, line, qr } = elements
    const tables = list.arrList.map((number): PrintElement[] => {
      const rows = list[`list${number as 1}`] ?? []
      const trs = rows.map(({ name, num, price }) => [name.trim(), String(num ?? ''), String(price ?? '')])
      return [{ tpl: 'table', ths: elements[`tableHead${number as 1}`], trs }]
    })
    const sections = [
      tem.center.flatMap(({ toProp, auth, data }) => (settings[auth] === 1 ? row(elements.center[toProp], data) : [])),
      ...tables,
      tem.middle.flatMap(({ toProp, data }) => row(elements.middle[toProp], data)),
      tem.coupon.flatMap(({ toProp, data }) => row(elements.coupon[toProp], data)),
    ]
    const title = settings.title ? [{ ...logTitle, text: settings.title }] : row(logTitle.text, tem.title.prop, logTitle)
    const foot: PrintElement[] = [
      ...(settings.endnote ? [{ ...logTitle, size: 1, text: settings.endnote }] : []),
      ...(settings.qrcode_switch === 1 && list.qr ? [{ ...qr, qrstr: String(list.qr) }] : []),
    ]
    const heading = row(logTitle.text, tem.heading.prop, logTitle)
    const below = [...sections, foot].filter(section => section.length)
    return [...title, ...heading, ...below.flatMap((section, place) => [place ? line : hr, ...section])]
  },
})
