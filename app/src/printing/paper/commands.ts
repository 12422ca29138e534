// What printers understand.
import { gb18030 } from './gb18030'

export interface CommandSet {
  /** Latin characters on a line. */
  columns: number
  start: number[]
  /** One line. `align`: 0 left, 1 in the middle. `size`: so many times as large. */
  line(text: string, align: number, size: number): number[]
  code(text: string, size: number, errorLevel: number): number[]
  /** Moves the paper out so far that it can be torn off. */
  end: number[]
}

const [esc, fs, gs, lineEnd] = [0x1b, 0x1c, 0x1d, 0x0a]
const style = (align: number, size: number) => [esc, 0x61, align, gs, 0x21, (size - 1) * 0x11]
const part = (...bytes: number[]) => [gs, 0x28, 0x6b, bytes.length & 0xff, bytes.length >> 8, ...bytes]

const common = {
  // Its own start, then Chinese characters.
  start: [esc, 0x40, fs, 0x26],
  line: (text: string, align: number, size: number) => [...style(align, size), ...gb18030(text), lineEnd],
  code: (text: string, size: number, errorLevel: number) => [
    ...style(1, 1),
    ...part(0x31, 0x41, 0x32, 0),
    ...part(0x31, 0x43, size),
    ...part(0x31, 0x45, 0x30 + errorLevel),
    ...part(0x31, 0x50, 0x30, ...new TextEncoder().encode(text)),
    ...part(0x31, 0x51, 0x30),
    lineEnd,
  ],
}

/** For paper of 58 mm, which is torn off by hand. */
export const Printer58Command = (): CommandSet => ({ ...common, columns: 32, end: [esc, 0x64, 3] })

/** For wider paper: eight dots to the millimetre beside the margins, twelve to a character, and a knife. */
export const PrinterCommand = (width: number): CommandSet => ({
  ...common,
  columns: Math.floor(((width - 8) * 8) / 12),
  end: [esc, 0x64, 4, gs, 0x56, 0x01],
})
