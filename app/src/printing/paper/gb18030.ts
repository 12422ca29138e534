// The characters of receipt printers. A browser only reads GB18030, so the tables for writing are made by reading all of it once.

/** Codes of two bytes, by their number: the second byte skips 0x7f. */
const two = (place: number) => {
  const second = place % 190
  return [0x81 + Math.floor(place / 190), 0x40 + second + (second < 0x3f ? 0 : 1)]
}
const twos = 23_940

/** Codes of four bytes. Up to `rare` they stand for what two bytes leave out, from `beyond` on for what lies above U+FFFF. */
const four = (place: number) => [
  0x81 + Math.floor(place / 12_600),
  0x30 + (Math.floor(place / 1260) % 10),
  0x81 + (Math.floor(place / 10) % 126),
  0x30 + (place % 10),
]
const rare = 39_420
const beyond = 189_000

/** Finds the number of a character's code. The table is made when it is first needed. */
function finder(count: number, code: (place: number) => number[], length: number) {
  let table: Map<string, number> | undefined
  const make = () => {
    // A line end after each, so that a code without a character cannot swallow the next one.
    const bytes = new Uint8Array(count * (length + 1)).fill(0x0a)
    for (let place = 0; place < count; place++) bytes.set(code(place), place * (length + 1))
    const characters = new TextDecoder('gb18030').decode(bytes).split('\n')
    // Of two codes for one character the first is the common one.
    return new Map(characters.map((character, place) => [character, place] as const).reverse())
  }
  return (character: string) => (table ??= make()).get(character)
}
const findTwo = finder(twos, two, 2)
const findRare = finder(rare, four, 4)

/** The text as a printer takes it. Characters that would command the printer are left out. */
export function gb18030(text: string): number[] {
  return Array.from(text).flatMap(character => {
    const code = character.codePointAt(0)!
    if (code < 0x80) return code < 0x20 || code === 0x7f ? [] : [code]
    if (code > 0xffff) return four(beyond + code - 0x10000)
    const place = findTwo(character)
    if (place !== undefined) return two(place)
    const rarely = findRare(character)
    return rarely === undefined ? [0x3f] : four(rarely)
  })
}
