// Draws posters, 750 wide, on white, with twice the dots: small codes stay readable when a messenger shrinks them.
import { encode } from 'uqr'
import { themeColour } from '../themeColour'
import type { Poster, Run } from './poster'

const width = 750
const edge = 25
const inner = width - 2 * edge
const colours = { red: 'danger', grey: 'faint' } as const

async function picture(src: string): Promise<HTMLImageElement> {
  const image = Object.assign(new Image(), { crossOrigin: 'anonymous', src })
  await image.decode()
  return image
}

/** Draws a picture into a frame: filling it, or whole. */
function place(pen: CanvasRenderingContext2D, image: HTMLImageElement, x: number, y: number, w: number, h: number, fit: 'fill' | 'whole') {
  const scales = [w / image.naturalWidth, h / image.naturalHeight]
  const scale = fit === 'fill' ? Math.max(...scales) : Math.min(...scales)
  const [dw, dh] = [image.naturalWidth * scale, image.naturalHeight * scale]
  pen.save()
  pen.beginPath()
  pen.rect(x, y, w, h)
  pen.clip()
  pen.drawImage(image, x + (w - dw) / 2, y + (h - dh) / 2, dw, dh)
  pen.restore()
}

function code(pen: CanvasRenderingContext2D, text: string, x: number, y: number, size: number) {
  const { data } = encode(text, { border: 0 })
  const dot = size / data.length
  pen.fillStyle = themeColour('ink')
  data.forEach((row, j) => row.forEach((dark, i) => dark && pen.fillRect(x + i * dot, y + j * dot, dot + 0.5, dot + 0.5)))
}

/** Writes one line and answers where it ends. */
function write(
  pen: CanvasRenderingContext2D,
  { text, size, colour, struck }: Run & { weight?: number },
  x: number,
  y: number,
  weight = 400,
): number {
  pen.font = `${weight} ${size}px system-ui, -apple-system, 'PingFang SC', 'Noto Sans CJK SC', sans-serif`
  pen.fillStyle = themeColour(colour ? colours[colour] : 'text')
  pen.fillText(text, x, y)
  const end = x + pen.measureText(text).width
  if (struck) pen.fillRect(x + size / 3, y - size / 3, end - x - size / 3, 2)
  return end
}

/** A text in at most so many lines. */
function lines(pen: CanvasRenderingContext2D, text: string, room: number, most: number): string[] {
  const result = ['']
  for (const letter of text) {
    if (pen.measureText(result.at(-1)! + letter).width <= room) result[result.length - 1] += letter
    else if (result.length < most) result.push(letter)
    else return [...result.slice(0, -1), `${result.at(-1)!.slice(0, -1)}…`]
  }
  return result
}

export async function paint({ image, code: text, goods }: Poster): Promise<Blob> {
  const photo = await picture(image)
  const canvas = document.createElement('canvas')
  const pen = canvas.getContext('2d')!
  const sheet = (height: number) => {
    Object.assign(canvas, { width: 2 * width, height: 2 * height })
    pen.scale(2, 2)
    pen.fillStyle = themeColour('card')
    pen.fillRect(0, 0, width, height)
  }

  if (goods) {
    const prices = 880
    const name = prices + goods.prices.length * 62 + 24
    sheet(name + 210)
    write(pen, { text: goods.store, size: 38 }, edge, 70, 600)
    write(pen, { text: goods.slogan, size: 28, colour: 'grey' }, edge, 118)
    place(pen, photo, edge, 146, inner, inner, 'fill')
    goods.prices.forEach((runs, line) =>
      runs.reduce((x, run) => write(pen, run, x, prices + 30 + line * 62, run.size > 40 ? 600 : 400), edge),
    )
    pen.font = `600 34px system-ui, sans-serif`
    lines(pen, goods.name, inner - 220, 2).forEach((row, line) => write(pen, { text: row, size: 34 }, edge, name + 36 + line * 46, 600))
    write(pen, { text: '长按图片，识别二维码立即查看', size: 24, colour: 'grey' }, edge, name + 168)
    code(pen, text, width - edge - 180, name, 180)
  } else {
    sheet(1134 + 100 + 80 + 2 * edge)
    place(pen, photo, edge, edge, inner, 1134, 'whole')
    write(pen, { text: '长按图片，识别图中二维码立即查看', size: 26, colour: 'grey' }, edge, 1134 + 100 + edge + 50)
    code(pen, text, width - edge - 80, 1134 + 100 + edge, 80)
  }
  return new Promise((resolve, reject) =>
    canvas.toBlob(blob => (blob ? resolve(blob) : reject(new Error('no picture'))), 'image/jpeg', 0.9),
  )
}
