// Reads licence plates beside the app, which goes on meanwhile: first where there is text, then what it says.
import { env, InferenceSession, Tensor } from 'onnxruntime-web/wasm'
import runtime from '#onnx/ort-wasm-simd-threaded.mjs?url'
import engine from '#onnx/ort-wasm-simd-threaded.wasm?url'
import detectionModel from '#text-models/ch_PP-OCRv4_det_infer.onnx?url'
import readingModel from '#text-models/ch_PP-OCRv4_rec_infer.onnx?url'
import characters from '#text-models/ppocr_keys_v1.txt?raw'
import { linesIn, type TextLine } from './lines'
import { plateIn } from './plate'

env.wasm.wasmPaths = { mjs: runtime, wasm: engine }
env.wasm.numThreads = 1

const models = Promise.all([detectionModel, readingModel].map(model => InferenceSession.create(model)))
// Whoever asks for a plate hears of it.
models.catch(() => {})

/** Part of a picture as the models take it: blue, green and red one after the other. */
function inputOf(canvas: OffscreenCanvas, context: OffscreenCanvasRenderingContext2D, mean: number[], spread: number[]): Tensor {
  const { width, height } = canvas
  const { data } = context.getImageData(0, 0, width, height)
  const values = new Float32Array(3 * width * height)
  for (let point = 0; point < width * height; point++)
    for (let color = 0; color < 3; color++)
      values[color * width * height + point] = (data[point * 4 + 2 - color]! / 255 - mean[color]!) / spread[color]!
  return new Tensor('float32', values, [1, 3, height, width])
}

async function run(model: InferenceSession, input: Tensor): Promise<Tensor> {
  const results = await model.run({ [model.inputNames[0]!]: input })
  return results[model.outputNames[0]!]!
}

const canvasOf = (width: number, height: number) => {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  return { canvas, context }
}

const longest = 960
const multipleOf32 = (length: number) => Math.max(32, Math.round(length / 32) * 32)

async function findLines(model: InferenceSession, picture: ImageBitmap): Promise<TextLine[]> {
  const scale = Math.min(1, longest / Math.max(picture.width, picture.height))
  const { canvas, context } = canvasOf(multipleOf32(picture.width * scale), multipleOf32(picture.height * scale))
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const map = await run(model, inputOf(canvas, context, [0.406, 0.456, 0.485], [0.225, 0.224, 0.229]))
  const [x, y] = [picture.width / canvas.width, picture.height / canvas.height]
  return linesIn(map.data as Float32Array, canvas.width, canvas.height).map(line => ({
    ...line,
    x: line.x * x,
    y: line.y * y,
    width: line.width * x,
    height: line.height * y,
  }))
}

async function read(model: InferenceSession, picture: ImageBitmap, { x, y, width, height, angle }: TextLine): Promise<string> {
  const { canvas, context } = canvasOf(Math.ceil((48 * width) / height), 48)
  context.translate(canvas.width / 2, 24)
  context.scale(48 / height, 48 / height)
  context.rotate(-angle)
  context.drawImage(picture, -x, -y)
  const half = [0.5, 0.5, 0.5]
  const { data, dims } = await run(model, inputOf(canvas, context, half, half))
  return textOf(data as Float32Array, dims[2]!)
}

/** The first is no character at all: it stands between two that are alike. */
const alphabet = ['', ...characters.trimEnd().split('\n'), ' ']

function textOf(chances: Float32Array, choices: number): string {
  let text = ''
  let before = 0
  for (let at = 0; at < chances.length; at += choices) {
    const here = chances.subarray(at, at + choices)
    const best = here.indexOf(here.reduce((a, b) => Math.max(a, b)))
    if (best !== before) text += alphabet[best]
    before = best
  }
  return text
}

interface Text extends TextLine {
  text: string
}

/** Whether a line stands right below another, as on the plates of lorries. */
const below = (under: Text, over: Text) =>
  under.y > over.y && under.y - over.y < 2 * over.height && Math.abs(under.x - over.x) < under.width / 4

/** The nearest car comes first. */
function plateAmong(texts: Text[]): string {
  const near = texts.sort((a, b) => b.height - a.height)
  const two = near.flatMap(over => near.filter(under => below(under, over)).map(under => over.text + under.text))
  return [...near.map(({ text }) => text), ...two].map(plateIn).find(Boolean) ?? ''
}

async function readPlate(picture: ImageBitmap): Promise<string> {
  const [detection, reading] = await models
  const texts = []
  for (const line of await findLines(detection!, picture)) texts.push({ ...line, text: await read(reading!, picture, line) })
  return plateAmong(texts)
}

onmessage = async ({ data: { bitmap, there } }: MessageEvent<{ bitmap: ImageBitmap; there: MessagePort }>) =>
  there.postMessage(await readPlate(bitmap).catch(() => undefined))
