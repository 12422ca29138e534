// The service's event stream: what a push service would bring, for browsers and for phones without one.
import type { PushMessage } from '@velmora/contract/account/push'
import { ApiResultCode, type ApiResponse } from '@velmora/contract/wire'
import { baseURL, signInAgain, signInHeaders } from './http'

type Arrived = (message: PushMessage & { text: string }) => void

let followed = ''

/** Listens for as long as the user stays signed in and in this store. */
export async function followEvents(arrived: Arrived) {
  const headers = signInHeaders()
  const account = JSON.stringify(headers)
  if (followed === account) return
  followed = account
  const stays = () => followed === account && JSON.stringify(signInHeaders()) === account
  while (stays()) {
    await readEvents(headers, stays, arrived).catch(() => {})
    await new Promise(resolve => setTimeout(resolve, 3000))
  }
}

export const stopEvents = () => void (followed = '')

async function readEvents(headers: Record<string, string>, stays: () => boolean, arrived: Arrived) {
  const reply = await fetch(`${baseURL}/events`, { headers })
  if (!reply.headers.get('Content-Type')?.startsWith('text/event-stream')) {
    // Whoever has been dismissed reads no more of what stands on his phone.
    if (((await reply.json()) as ApiResponse<null>).code === ApiResultCode.signInExpired) await signInAgain(headers)
    return
  }
  const reader = reply.body!.pipeThrough(new TextDecoderStream()).getReader()
  for (let text = ''; ;) {
    const { value, done } = await reader.read()
    if (done) return
    // The service writes every half minute at least, so a stream is soon given up.
    if (!stays()) return reader.cancel()
    const events = (text + value).split('\n\n')
    text = events.pop()!
    for (const event of events) if (event.startsWith('data: ')) arrived(JSON.parse(event.slice(6)))
  }
}
