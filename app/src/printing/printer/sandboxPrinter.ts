// Stands in for Bluetooth where the outside world is the sandbox: a printer in the service that a tester can trouble.
import { showImagePreview } from 'vant'
import 'vant/es/image-preview/style/index'
import { switchedOff, type Bluetooth } from '@/platform/phone/bluetooth'

const printers = [58, 80].map(width => ({ deviceId: `sandbox-${width}`, name: `模拟打印机 ${width}mm` }))
const paperWidth = (deviceId: string) => Number(deviceId.replace('sandbox-', ''))

/** Without a further slice for so long, the paper is torn off. */
const tearsAfter = 800

export function sandboxPrinter(address: string): Bluetooth {
  const url = (import.meta.env.VITE_SERVICE ?? '').replace(/\/+$/, '') + address
  const connected = new Map<string, () => void>()
  let searching: ReturnType<typeof setTimeout> | undefined
  let tearing: ReturnType<typeof setTimeout> | undefined

  async function state(): Promise<string> {
    const reply = await fetch(url)
    return reply.ok ? ((await reply.json()) as { state: string }).state : 'silent'
  }

  const showPaper = () => showImagePreview({ images: [`${url}/paper?${Date.now()}`], showIndex: false, closeable: true })

  return {
    async open() {
      if ((await state()) === 'silent') throw Object.assign(new Error('Bluetooth is off'), { code: switchedOff })
    },
    async close() {
      clearTimeout(searching)
      connected.clear()
    },
    async search(found) {
      clearTimeout(searching)
      searching = setTimeout(async () => {
        if ((await state()) !== 'off') printers.forEach(found)
      }, 600)
    },
    async stopSearch() {
      clearTimeout(searching)
    },
    async connect(deviceId, _, dropped) {
      if ((await state()) === 'off') throw new Error('the printer is off')
      connected.set(deviceId, dropped)
    },
    async disconnect(deviceId) {
      connected.delete(deviceId)
    },
    characteristics: async () => [{ serviceId: 'ff00', characteristicId: 'ff02', properties: { write: true } }],
    async write(deviceId, _, bytes) {
      if (!connected.has(deviceId)) throw new Error('not connected')
      clearTimeout(tearing)
      const body = { width: paperWidth(deviceId), bytes: Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('') }
      const reply = await fetch(url, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) })
      if (reply.ok) {
        tearing = setTimeout(showPaper, tearsAfter)
        return
      }
      const dropped = connected.get(deviceId)
      connected.delete(deviceId)
      dropped?.()
      throw new Error('the line was dropped')
    },
  }
}
