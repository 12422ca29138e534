// What happens to printers, for the screens that are open.
import type { PrinterDevice } from '@/platform/phone/bluetooth'

export interface PrinterEvents {
  search_bluetooth: object
  /** A named device was found. */
  onBluetooth: PrinterDevice
  /** A printer is ready to print, or has gone. */
  onBluetoothChange: { deviceId: string; connected: boolean }
  /** A connection failed. */
  onBluetoothConnect: unknown
  /** A search failed. */
  onBluetoothFails: unknown
}

const listeners = new Map<keyof PrinterEvents, Set<(data: never) => void>>()

export const events = {
  /** Answers how to stop listening. */
  on<Name extends keyof PrinterEvents>(name: Name, run: (data: PrinterEvents[Name]) => void) {
    listeners.set(name, (listeners.get(name) ?? new Set()).add(run))
    return () => events.off(name, run)
  },
  off<Name extends keyof PrinterEvents>(name: Name, run: (data: PrinterEvents[Name]) => void) {
    listeners.get(name)?.delete(run)
  },
  emit<Name extends keyof PrinterEvents>(name: Name, data: PrinterEvents[Name]) {
    // A copy: whoever hears of it may stop listening.
    for (const run of Array.from(listeners.get(name) ?? [])) run(data as never)
  },
}
