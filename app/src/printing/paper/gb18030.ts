// The characters of receipt printers. A browser only reads GB18030, so the table for writing is made by reading all of it once.

/** Of two bytes: the second one skips 0x7f. */
const pairs = () => {
  const codes: number[] = []
  for (let first = 0x81; first <= 0xfe; first++) {
    for (let second = 0x40; second <= 0xfe; second++) if (second !== 0x7f) codes.push(first, second)
  }
  return codes
}

/** Of four bytes, by their number. */
const four = (place: number) => [
  0x81 + Math.floor(place / 12_600),
  0x30 + (Math.floor(place / 1260) % 10),
  0x81 + (Math.floor(place / 10) % 126),
  0x30 + (place % 10),
]
/** Up to here they stand for what two bytes leave out; from the second number on for what lies beyond U+FFFF. */
const rareCodes = 39_420
const beyond = 189_000

function read(table: Map<string, number[]>, codes: number[], length: number) {
  // A line end after each, so that a code without a character cannot swallow the next one.
  const bytes = codes.flatMap((byte, place) => (place % length === length - 1 ? [byte, 0x0a] : [byte]))
  const characters = new TextDecoder('gb18030').decode(new Uint8Array(bytes)).split('\n')
  characters.forEach((character, place) => {
    if (character && !table.has(character)) table.set(character, codes.slice(place * length, (place + 1) * length))
  })
}

let table: Map<string, number[]> | undefined

function makeTable() {
  const made = new Map<string, number[]>()
  read(made, pairs(), 2)
  const rare = Array.from({ length: rareCodes }, (_, place) => four(place))
  read(made, rare.flat(), 4)
  return made
}

/** The text as a printer takes it. Characters that would command the printer are left out. */
export function gb18030(text: string): number[] {
  return Array.from(text).flatMap(character => {
    const code = character.codePointAt(0)!
    if (code < 0x80) return code < 0x20 || code === 0x7f ? [] : [code]
    if (code > 0xffff) return four(beyond + code - 0x10000)
    return (table ??= makeTable()).get(character) ?? [0x3f]
  })
}
