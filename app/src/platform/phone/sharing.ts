// Pictures and links that leave the app: into the phone's album, or to another app.
import { Capacitor } from '@capacitor/core'

const album = 'Velmora'

const dataUrl = (picture: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(picture)
  })

/** Keeps a picture in the album; a browser downloads it. */
export async function savePicture(picture: Blob, name = 'poster.jpg') {
  if (!Capacitor.isNativePlatform()) {
    const link = Object.assign(document.createElement('a'), { href: URL.createObjectURL(picture), download: name })
    link.click()
    setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
    return
  }
  const { Media } = await import('@capacitor-community/media')
  const path = await dataUrl(picture)
  if (Capacitor.getPlatform() === 'ios') return void (await Media.savePhoto({ path }))
  const find = async () => (await Media.getAlbums()).albums.find(({ name }) => name === album)
  if (!(await find())) await Media.createAlbum({ name: album })
  await Media.savePhoto({ path, albumIdentifier: (await find())?.identifier })
}

/** Hands a picture to whichever app the user names. Refused with the phone's own words. */
export async function sharePicture(picture: Blob, name = 'poster.jpg') {
  if (!Capacitor.isNativePlatform()) {
    const files = [new File([picture], name, { type: picture.type })]
    if (!navigator.canShare?.({ files })) throw new Error('此设备不能直接分享，请保存到相册后发送')
    return navigator.share({ files })
  }
  const [{ Directory, Filesystem }, { Share }] = await Promise.all([import('@capacitor/filesystem'), import('@capacitor/share')])
  const { uri } = await Filesystem.writeFile({ path: name, directory: Directory.Cache, data: await dataUrl(picture) })
  await Share.share({ files: [uri] })
}

/** Hands a link to whichever app the user names. Refused with the phone's own words. */
export async function shareLink(link: { title: string; text: string; url: string }) {
  if (!Capacitor.isNativePlatform()) {
    if (!navigator.share) throw new Error('此设备不能直接分享')
    return navigator.share(link)
  }
  const { Share } = await import('@capacitor/share')
  await Share.share(link)
}
