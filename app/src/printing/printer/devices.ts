import type { PrinterDevice } from '@/platform/phone/bluetooth'

/** A found device as a printer. */
export function filterBlues(device: object, specification = 58): PrinterDevice {
  const printer = { id: '', brand: '', model: '', specification }
  for (const [key, value] of Object.entries(device)) {
    if (typeof value === 'object') continue
    const name = key.toLowerCase()
    if (name.endsWith('id')) printer.id = value
    if (name === 'name') printer.brand = value
    else if (name.includes('name')) printer.model = value
  }
  printer.brand ||= printer.model
  printer.model ||= printer.brand
  return { ...device, ...printer }
}

/** The list with this device at its end, once. */
export const notRepetitionArrayList = (list: PrinterDevice[], device: PrinterDevice) => [
  ...list.filter(({ id }, place) => id !== device.id && list.findIndex(other => other.id === id) === place),
  device,
]
