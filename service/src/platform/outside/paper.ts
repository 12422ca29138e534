// What a receipt printer makes of the bytes that it receives, as a picture.
import { encode } from 'uqr'
import { escapeHtml } from './page'

/** Dots of a line: a printer has eight to the millimetre, and margins. */
const dotsOf = (width: number) => (width === 58 ? 384 : (width - 8) * 8)

const halfWidth = 12
const lineHeight = 32

const gb18030 = new TextDecoder('gb18030')
const utf8 = new TextDecoder()

export function drawPaper(bytes: Uint8Array, width: number): string {
  const dots = dotsOf(width)
  const drawn: string[] = []
  let y = 24
  let align = 0
  let scale = { x: 1, y: 1 }
  let line: { text: string; x: number }[] = []
  let lineWidth = 0
  let code = { size: 3, text: '' }

  /** Where something this wide begins. */
  const leftEdge = (wide: number) => ((dots - wide) * align) / 2

  function feed() {
    const at = line.map(({ x }) => x / scale.x).join(' ')
    const text = escapeHtml(line.map(({ text }) => text).join(''))
    if (line.length) {
      drawn.push(`<text transform="translate(${leftEdge(lineWidth)} ${y}) scale(${scale.x} ${scale.y})" x="${at}" y="22">${text}</text>`)
    }
    y += lineHeight * scale.y
    line = []
    lineWidth = 0
  }

  function print(text: string, wide: number) {
    // A printer goes on in the next line, wherever that is.
    if (lineWidth + wide * scale.x > dots) feed()
    // Every character has its place, so that blanks need not be drawn.
    if (text !== ' ') line.push({ text, x: lineWidth })
    lineWidth += wide * scale.x
  }

  function printCode() {
    if (!code.text) return
    const { data } = encode(code.text, { border: 0 })
    const left = leftEdge(data.length * code.size)
    const path = data.flatMap((row, down) => row.flatMap((dark, right) => (dark ? [`M${right} ${down}h1v1h-1z`] : [])))
    drawn.push(`<path transform="translate(${left} ${y}) scale(${code.size})" d="${path.join('')}"/>`)
    y += data.length * code.size + 8
  }

  /** Carries out the command that begins here, and says how long it is. */
  function command(at: number): number {
    const [first, name, n = 0, high = 0, , what, ...rest] = bytes.subarray(at, at + 8)
    const is = (a: number, b: string) => first === a && name === b.charCodeAt(0)
    if (is(0x1b, '@')) [align, scale] = [0, { x: 1, y: 1 }]
    else if (is(0x1b, 'a')) align = n
    else if (is(0x1d, '!')) scale = { x: (n >> 4) + 1, y: (n & 7) + 1 }
    else if (is(0x1b, 'd')) for (let lines = n; lines > 0; lines--) feed()
    else if (is(0x1d, '(')) {
      const length = high + bytes[at + 4]! * 256
      if (what === 0x31 && rest[0] === 0x43) code.size = bytes[at + 7]!
      if (what === 0x31 && rest[0] === 0x50) code = { ...code, text: utf8.decode(bytes.subarray(at + 8, at + 5 + length)) }
      if (what === 0x31 && rest[0] === 0x51) printCode()
      return 5 + length
    }
    return name === 0x40 || first === 0x1c ? 2 : first === 0x1d && name === 0x56 && n > 48 ? 4 : 3
  }

  for (let at = 0; at < bytes.length;) {
    const byte = bytes[at]!
    if (byte === 0x0a) {
      feed()
      at++
    } else if ([0x1b, 0x1c, 0x1d].includes(byte)) at += command(at)
    else if (byte < 0x80) {
      print(String.fromCharCode(byte), halfWidth)
      at++
    } else {
      const length = bytes[at + 1]! >= 0x30 && bytes[at + 1]! <= 0x39 ? 4 : 2
      print(gb18030.decode(bytes.subarray(at, at + length)), halfWidth * 2)
      at += length
    }
  }
  if (line.length) feed()

  const size = { width: dots + 48, height: y + 24 }
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size.width}" height="${size.height}" viewBox="-24 0 ${size.width} ${size.height}">
<rect x="-24" width="100%" height="100%" fill="#fff"/>
<g fill="#222" font-size="22" font-family="'Noto Sans Mono CJK SC', 'Sarasa Mono SC', 'PingFang SC', 'Noto Sans CJK SC', monospace">
${drawn.join('\n')}
</g></svg>`
}
