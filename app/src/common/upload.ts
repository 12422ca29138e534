import type { ApiResponse } from '@velmora/contract/wire'
import { onUnmounted, type Ref } from 'vue'
import { baseURL, signInHeaders, withOrigin } from '@/api/http'
import { hideLoading, showLoading, toast } from '@/platform/feedback'

/** Sends one picture, with what else is said of it. A failed upload answers no code. */
export async function upload<Stored = { src: string }>(
  picture: Blob,
  path = '/upload',
  field = 'file',
  said: Record<string, string> = {},
): Promise<Partial<ApiResponse<Stored>>> {
  const body = new FormData()
  for (const [name, value] of Object.entries(said)) body.append(name, value)
  body.append(field, picture, 'picture')
  try {
    const reply = await fetch(baseURL + path, { method: 'POST', body, headers: signInHeaders(), signal: AbortSignal.timeout(60_000) })
    return JSON.parse(withOrigin(await reply.text())) as ApiResponse<Stored>
  } catch {
    return {}
  }
}

/** Uploads the pictures that were chosen, side by side, and adds their addresses to the screen's list. */
export function uploadMixin(list: Ref<string[]>) {
  let open = true
  onUnmounted(() => (open = false))

  async function select(chosen: Blob[]) {
    if (!chosen.length) return
    showLoading('上传中', true)
    const replies = await Promise.all(chosen.map(picture => upload(picture)))
    hideLoading()
    if (!open) return
    const stored = replies.flatMap(({ code, data }) => (code === 0 && data ? [data.src] : []))
    list.value = [...list.value, ...stored]
    if (stored.length < chosen.length) toast(replies.find(({ code }) => code !== 0)?.msg || '图片上传失败，请重试')
  }
  return { select }
}
