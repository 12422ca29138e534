// The picture of a riddle: letters that people read, and scripts do not find in the file.
import { png } from './png'

/** Their strokes, from point to point on a grid of five by seven; those after "~" are round. Signs that are taken for others are missing. */
// oxfmt-ignore
const letters: Record<string, string[]> = {
  A: ['06 20 46', '14 34'],
  C: ['~41 30 10 01 05 16 36 45'],
  D: ['00 06', '~00 20 42 44 26 06'],
  E: ['40 00 06 46', '03 33'],
  F: ['40 00 06', '03 33'],
  H: ['00 06', '40 46', '03 43'],
  J: ['10 40', '~30 33 25 16 05'],
  L: ['00 06 46'],
  M: ['06 00 23 40 46'],
  N: ['06 00 46 40'],
  P: ['06 00', '~00 30 41 42 33 03'],
  R: ['06 00', '~00 30 41 42 33 03', '23 46'],
  T: ['00 40', '20 26'],
  W: ['00 16 22 36 40'],
  X: ['00 46', '40 06'],
  Y: ['00 23 40', '23 26'],
  3: ['~01 10 30 41 42 23', '~23 44 45 36 16 05'],
}
export const riddleLetters = Object.keys(letters)

type Point = [x: number, y: number]

const width = 300
const height = 80
/** From paper to ink. */
const shades = 16

const between = (low: number, high: number) => low + Math.random() * (high - low)

/** Points along a stroke, close enough to be painted one by one; a round one is a spline through its points. */
function along(stroke: string): Point[] {
  const points = stroke
    .replace('~', '')
    .split(' ')
    .map((point): Point => [Number(point[0]), Number(point[1])])
  const at = (n: number) => points[Math.max(0, Math.min(points.length - 1, n))]!
  const steps = 40
  return points.slice(1).flatMap((_, n) =>
    Array.from({ length: steps + 1 }, (_, step): Point => {
      const t = step / steps
      const part = (axis: 0 | 1) => {
        const [a, b, c, d] = [at(n - 1)[axis], at(n)[axis], at(n + 1)[axis], at(n + 2)[axis]]
        return stroke.startsWith('~')
          ? b + (t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)))) / 2
          : b + t * (c - b)
      }
      return [part(0), part(1)]
    }),
  )
}

/** Paints a word, each letter turned, stretched and moved, all of it bent, with lines of the same ink across. */
export function drawRiddle(word: string): Buffer {
  const ink = new Float32Array(width * height)
  const [bend, sway, phase] = [between(3, 5), between(2, 4), between(0, 6)]

  function dot(x: number, y: number, radius: number) {
    const [left, top] = [x + sway * Math.sin(y / 13 + phase), y + bend * Math.sin(x / 29 + phase)]
    for (let row = Math.max(0, Math.floor(top - radius)); row <= Math.min(height - 1, top + radius + 1); row++)
      for (let column = Math.max(0, Math.floor(left - radius)); column <= Math.min(width - 1, left + radius + 1); column++) {
        const dark = Math.min(1, radius + 0.5 - Math.sqrt((column - left) ** 2 + (row - top) ** 2))
        const place = row * width + column
        if (dark > ink[place]!) ink[place] = dark
      }
  }

  const room = (width - 40) / word.length
  for (const [place, letter] of [...word].entries()) {
    const [turn, slant, wide, high, pen] = [between(-0.25, 0.25), between(-0.2, 0.2), between(9, 11), between(7.5, 9), between(1.9, 2.7)]
    const [x0, y0] = [20 + room * (place + 0.5) + between(-6, 6), height / 2 + between(-6, 6)]
    for (const [x, y] of letters[letter]!.flatMap(along)) {
      const [dx, dy] = [(x - 2) * wide + (y - 3) * slant * wide, (y - 3) * high]
      dot(x0 + dx * Math.cos(turn) - dy * Math.sin(turn), y0 + dx * Math.sin(turn) + dy * Math.cos(turn), pen)
    }
  }
  for (let line = 0; line < 2; line++) {
    const [from, to, wave, start] = [between(10, 70), between(10, 70), between(4, 12), between(0, 6)]
    for (let x = 0; x < width; x += 0.5) dot(x, from + ((to - from) * x) / width + wave * Math.sin(x / 24 + start), 0.9)
  }
  for (let speck = 0; speck < 160; speck++) dot(between(0, width), between(0, height), between(0.4, 1.2))

  const [paper, pen] = [Array.from({ length: 3 }, () => between(232, 250)), Array.from({ length: 3 }, () => between(20, 110))]
  const palette = Array.from({ length: shades }, (_, shade) => paper.map((light, n) => light + ((pen[n]! - light) * shade) / (shades - 1)))
  return png(
    Uint8Array.from(ink, dark => Math.round(Math.max(0, dark) * (shades - 1))),
    width,
    palette,
  )
}
