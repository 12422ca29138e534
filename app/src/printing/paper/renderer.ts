// Puts a receipt on paper.
import type { CommandSet } from './commands'
import { tableLines, wrap } from './layout'

export type PrintElement =
  | { tpl: 'row'; align: number; size: number; text: string }
  /** A light and a heavy rule. */
  | { tpl: 'hr' | 'hrs' }
  | { tpl: 'table'; ths: { name: string; width: number }[]; trs: string[][] }
  | { tpl: 'qrcode'; size: number; errorLevel: number; qrstr: string }

/** Turns a receipt into what this printer understands. */
export function createRenderer(printer: CommandSet) {
  const { columns, line, code } = printer
  const lines = (element: PrintElement): number[] => {
    switch (element.tpl) {
      case 'row': {
        const { text, align, size } = element
        return wrap(text, Math.floor(columns / size)).flatMap(text => line(text, align, size))
      }
      case 'hr':
      case 'hrs':
        return line((element.tpl === 'hr' ? '-' : '=').repeat(columns), 0, 1)
      case 'table': {
        const { ths, trs } = element
        const shares = ths.map(({ width }) => width)
        return tableLines(shares, [ths.map(({ name }) => name), ...trs], columns).flatMap(text => line(text, 0, 1))
      }
      case 'qrcode':
        return code(element.qrstr, element.size, element.errorLevel)
    }
  }
  return (receipt: PrintElement[]) => new Uint8Array([...printer.start, ...receipt.flatMap(lines), ...printer.end])
}

export type Renderer = ReturnType<typeof createRenderer>
