import { Capacitor } from '@capacitor/core'

export interface FoundDevice {
  deviceId: string
  name?: string
  /** The user has chosen it already, in the browser's own list. */
  chosen?: true
}

/** A receipt printer. */
export interface PrinterDevice extends Partial<FoundDevice> {
  id: string
  /** Its name, by which it is known again. */
  brand: string
  model: string
  /** The width of its paper in millimetres. */
  specification: number
}

export interface Characteristic {
  serviceId: string
  characteristicId: string
  /** "write", "read", "notify"… */
  properties: Partial<Record<string, boolean>>
}

/** What the app needs of Bluetooth Low Energy. Everything that fails rejects. */
export interface Bluetooth {
  /** Fails while Bluetooth is off, or not allowed. Connections stay. */
  open(): Promise<void>
  /** Ends every search and connection. */
  close(): Promise<void>
  /** Goes on until it is stopped. */
  search(found: (device: FoundDevice) => void): Promise<void>
  stopSearch(): Promise<void>
  /** `dropped` hears of a connection that ends by itself. */
  connect(deviceId: string, timeout: number, dropped: () => void): Promise<void>
  disconnect(deviceId: string): Promise<void>
  characteristics(deviceId: string): Promise<Characteristic[]>
  write(deviceId: string, to: Pick<Characteristic, 'serviceId' | 'characteristicId'>, bytes: Uint8Array): Promise<void>
}

/** The `code` of the error that says that Bluetooth is off. */
export const switchedOff = 10015

/** What helps then. Many browsers have no Bluetooth at all, those of iPhones never. */
export const switchOn = () =>
  Capacitor.isNativePlatform() || 'bluetooth' in navigator ? '请打开手机蓝牙' : '此浏览器不能连接打印机，请使用手机App打印'

const off = () => Object.assign(new Error('Bluetooth is off'), { code: switchedOff })

const plugin = async () => (await import('@capacitor-community/bluetooth-le')).BleClient

/** A browser shows only services that were named before. These are what receipt printers offer. */
const printerServices = [
  '000018f0-0000-1000-8000-00805f9b34fb',
  '0000ff00-0000-1000-8000-00805f9b34fb',
  '0000ffe0-0000-1000-8000-00805f9b34fb',
  '0000fee7-0000-1000-8000-00805f9b34fb',
  '0000ae30-0000-1000-8000-00805f9b34fb',
  '49535343-fe7d-4ae5-8fa9-9fafd205e455',
  'e7810a71-73ae-499d-8c15-faa9aef0c3f2',
]

/** Those to tell of a connection that ends by itself. */
const watched = new Map<string, () => void>()

/** The phone's own, or a browser's. */
export const phoneBluetooth: Bluetooth = {
  async open() {
    const client = await plugin()
    await client.initialize({ androidNeverForLocation: true }).catch(() => Promise.reject(off()))
    if (!(await client.isEnabled())) throw off()
  },
  async close() {
    await this.stopSearch()
    await Promise.allSettled([...watched.keys()].map(deviceId => this.disconnect(deviceId)))
  },
  async search(found) {
    const client = await plugin()
    if (!Capacitor.isNativePlatform()) {
      return found({ ...(await client.requestDevice({ optionalServices: printerServices })), chosen: true })
    }
    // A second search needs the first one to end.
    await client.stopLEScan()
    // A phone may know a device only by the name that it calls out.
    await client.requestLEScan({}, ({ device, localName }) => found({ ...device, name: device.name ?? localName }))
  },
  async stopSearch() {
    if (Capacitor.isNativePlatform()) await (await plugin()).stopLEScan()
  },
  async connect(deviceId, timeout, dropped) {
    watched.set(deviceId, dropped)
    const ended = () => {
      const tell = watched.get(deviceId)
      watched.delete(deviceId)
      tell?.()
    }
    await (await plugin()).connect(deviceId, ended, { timeout }).catch(error => {
      watched.delete(deviceId)
      throw error
    })
  },
  async disconnect(deviceId) {
    watched.delete(deviceId)
    await (await plugin()).disconnect(deviceId)
  },
  async characteristics(deviceId) {
    const services = await (await plugin()).getServices(deviceId)
    return services.flatMap(({ uuid: serviceId, characteristics }) =>
      characteristics.map(({ uuid: characteristicId, properties }) => ({ serviceId, characteristicId, properties: { ...properties } })),
    )
  },
  async write(deviceId, { serviceId, characteristicId }, bytes) {
    await (await plugin()).write(deviceId, serviceId, characteristicId, new DataView(bytes.slice().buffer))
  },
}
