/** What the provider takes. */
export const largestPicture = 768_000

/** Halves both sides of a picture until it is small enough; nothing when that makes it no smaller any more. */
export async function imageCompress(picture: Blob, half: (picture: Blob) => Promise<Blob | undefined> = halve): Promise<Blob | undefined> {
  if (picture.size <= largestPicture) return picture
  const smaller = await half(picture)
  return smaller && smaller.size < picture.size ? imageCompress(smaller, half) : undefined
}

async function halve(picture: Blob): Promise<Blob | undefined> {
  const bitmap = await createImageBitmap(picture).catch(() => undefined)
  if (!bitmap) return
  const [width, height] = [bitmap.width, bitmap.height].map(side => Math.max(1, Math.round(side / 2))) as [number, number]
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0, width, height)
  return new Promise(resolve => canvas.toBlob(blob => resolve(blob ?? undefined), 'image/jpeg', 0.8))
}
