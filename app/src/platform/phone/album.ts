import { Capacitor } from '@capacitor/core'
import { savePicture } from './sharing'

/** Larger pictures are made smaller before they travel. */
const largest = 1600

/** Lets the user take pictures or choose them; with `camera` a phone photographs at once, and keeps what is `kept`. */
export const choosePictures = async (most = 1, camera = false, kept = camera): Promise<Blob[]> =>
  Promise.all((await chooseFiles(most, camera, kept)).map(smaller))

/** The same, as large as they are. */
export function chooseFiles(most = 1, camera = false, kept = camera): Promise<File[]> {
  return new Promise(resolve => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*', multiple: most > 1, hidden: true })
    if (camera) input.capture = 'environment'
    // One that is nowhere on the page is forgotten by iPhones while the user still chooses.
    document.body.append(input)
    const end = (pictures: File[]) => {
      input.remove()
      resolve(pictures)
    }
    input.onchange = () => {
      const pictures = [...(input.files ?? [])].slice(0, most)
      // What was photographed is found in the phone's album too; the user goes on all the same if it can't be kept there.
      if (kept && Capacitor.isNativePlatform()) for (const picture of pictures) savePicture(picture).catch(() => {})
      end(pictures)
    }
    input.oncancel = () => end([])
    input.click()
  })
}

export async function smaller(picture: File): Promise<Blob> {
  const bitmap = await createImageBitmap(picture).catch(() => undefined)
  if (!bitmap) return picture
  const scale = Math.min(1, largest / Math.max(bitmap.width, bitmap.height))
  if (scale === 1 && picture.size < 500_000) return picture
  const canvas = Object.assign(document.createElement('canvas'), { width: bitmap.width * scale, height: bitmap.height * scale })
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
  return new Promise(resolve =>
    canvas.toBlob(blob => resolve(blob ?? picture), picture.type === 'image/png' ? 'image/png' : 'image/jpeg', 0.85),
  )
}

/** Shows pictures full screen. */
export async function lookImg(pictures: string | string[], at = 0) {
  const [{ showImagePreview }] = await Promise.all([import('vant/es/image-preview'), import('vant/es/image-preview/style/index')])
  showImagePreview({ images: [pictures].flat(), startPosition: at })
}
