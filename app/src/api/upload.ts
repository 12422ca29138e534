import type { ApiResponse } from '@velmora/contract/wire'
import { onUnmounted, type Ref } from 'vue'
import { baseURL, signInHeaders, timeLimit, withOrigin } from '@/api/http'
import { hideLoading, showLoading, toast } from '@/platform/feedback'
import { smaller } from '@/platform/phone/album'

/** Sends one picture, with what else is said of it. A failed upload answers no code. */
export async function upload<Stored = { src: string }>(
  picture: Blob,
  path = '/upload',
  field = 'file',
  fields: Record<string, string> = {},
): Promise<Partial<ApiResponse<Stored>>> {
  const body = new FormData()
  for (const [name, value] of Object.entries(fields)) body.append(name, value)
  body.append(field, picture, 'picture')
  try {
    const reply = await fetch(baseURL + path, { method: 'POST', body, headers: signInHeaders(), signal: timeLimit() })
    return JSON.parse(withOrigin(await reply.text())) as ApiResponse<Stored>
  } catch {
    return {}
  }
}

/** Uploads the pictures that were chosen, side by side, and adds their addresses to the screen's list. */
export function uploadMixin(list: Ref<string[]>) {
  let open = true
  onUnmounted(() => (open = false))

  /** Whether all of them arrived. */
  async function send(chosen: File[]): Promise<boolean> {
    showLoading('上传中', true)
    const replies = await Promise.all(chosen.map(async picture => upload(await smaller(picture))))
    hideLoading()
    const stored = replies.flatMap(({ code, data }) => (code === 0 && data ? [data.src] : []))
    const all = stored.length === chosen.length
    if (!open) return all
    list.value = [...list.value, ...stored]
    if (!all) toast(replies.find(({ code }) => code !== 0)?.msg || '图片上传失败，请重试')
    return all
  }

  const sending = new Set<Promise<boolean>>()

  async function select(chosen: File[]) {
    if (!chosen.length) return
    const sent = send(chosen)
    sending.add(sent)
    await sent
    sending.delete(sent)
  }

  return {
    select,
    /** Waits for those that are on their way; whether they arrived. */
    uploaded: async () => (await Promise.all(sending)).every(Boolean),
  }
}
