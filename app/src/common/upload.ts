import type { ApiResponse } from '@velmora/contract/wire'
import { onUnmounted } from 'vue'
import { baseURL, signInHeaders } from '@/api/http'
import { hideLoading, showLoading } from '@/platform/feedback'

/** Sends one picture. A failed upload answers no code. */
export async function upload(picture: Blob, path = '/upload', field = 'file'): Promise<Partial<ApiResponse<{ src: string }>>> {
  const body = new FormData()
  body.append(field, picture, 'picture')
  try {
    const reply = await fetch(baseURL + path, { method: 'POST', body, headers: signInHeaders(), signal: AbortSignal.timeout(60_000) })
    const answer = (await reply.json()) as ApiResponse<{ src: string }>
    const origin = baseURL.replace(/\/api$/, '')
    return answer.data?.src ? { ...answer, data: { src: origin + answer.data.src } } : answer
  } catch {
    return {}
  }
}

export interface Picture {
  fileID: number
  url: string
}

/** Uploads the pictures that were chosen, side by side, into the screen's list. */
export function uploadMixin(list: { value: Picture[] }) {
  let open = true
  onUnmounted(() => (open = false))

  async function uploadFiles(pictures: Blob[], index: number) {
    showLoading('上传中')
    const { code, data } = await upload(pictures[index]!)
    hideLoading()
    if (open && code === 0 && data) list.value = [...list.value, { fileID: list.value.length + 1, url: data.src }]
  }

  return { uploadFiles, select: (pictures: Blob[]) => Promise.all(pictures.map((_, index) => uploadFiles(pictures, index))) }
}
