import type { Bluetooth, Characteristic, PrinterDevice } from '@/platform/phone/bluetooth'
import { Printer58Command, PrinterCommand, type CommandSet } from '../paper/commands'
import { createRenderer } from '../paper/renderer'
import { events } from './events'

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

type Target = Pick<Characteristic, 'serviceId' | 'characteristicId'>
type Handler = (data: never) => void

/** Printers take no more at once, and need a moment between. */
const sliceLength = 20
const sliceGap = 30
/** What a receipt may fail in all before it is given up. */
const toleratedFailures = 50
/** How often a printer is asked for its services before it counts as failed. */
const serviceReads = 25

/** Connects one printer at a time and writes to it. It says nothing to the user. `find` is asked once, when Bluetooth is first wanted. */
export function PrinterManage(find: () => Promise<Bluetooth>) {
  let bluetooth: Bluetooth | undefined
  const open = async () => (bluetooth ??= await find()).open()
  const ready = new Map<string, boolean>()
  const bus = new Map<string, Handler[]>()

  const manage = {
    /** Whoever was to be connected last: every write goes there. */
    deviceId: '',
    /** Of the printer that is connected: which characteristic offers what. */
    characteristics: {} as Record<string, Target | undefined>,
    isOpenBluetooth: undefined as true | undefined,

    bind: (key: string, run: Handler) => void bus.set(key, [...(bus.get(key) ?? []), run]),
    unbind(key: string, run?: Handler) {
      const place = run ? (bus.get(key)?.indexOf(run) ?? -1) : -1
      if (!run) bus.delete(key)
      else if (place >= 0) bus.get(key)!.splice(place, 1)
    },
    /** Reaches everything bound under a key that begins so: "onFound" also "onFound.screen". */
    emit(event: string, data?: unknown) {
      const name = event.split('.')[0]!
      const runs = [...bus].flatMap(([key, runs]) => (key.startsWith(name) ? runs : []))
      for (const run of runs) run(data as never)
    },

    isReadyDevice: (deviceId: string) => ready.get(deviceId),
    setReadyDevice: (deviceId: string, value: unknown) => void ready.set(deviceId, value === true),

    /** Whether Bluetooth is on. Connections stay. */
    isOn: () =>
      open().then(
        () => true,
        () => false,
      ),
    /** Begins anew: whatever was connected is not any more. */
    async openBluetooth() {
      await manage.closeBluetooth()
      try {
        await open()
        manage.isOpenBluetooth = true
      } catch (error) {
        manage.isOpenBluetooth = undefined
        manage.emit('onOpenBluetoothAdapterFail', error)
        throw error
      }
    },
    async executeBleFunc<Result>(run: () => Promise<Result>): Promise<Result> {
      if (!manage.isOpenBluetooth) await manage.openBluetooth()
      return run()
    },
    /** Whether Bluetooth could be closed. */
    async closeBluetooth(): Promise<boolean> {
      try {
        await bluetooth?.close()
        ready.clear()
        manage.isOpenBluetooth = undefined
        return true
      } catch {
        return false
      }
    },

    async startScan() {
      try {
        await manage.executeBleFunc(async () => {
          events.emit('search_bluetooth', {})
          await bluetooth!.search(device => manage.emit('onBluetoothDeviceFound', { devices: [device] }))
        })
      } catch (error) {
        manage.emit('onBluetoothDevicesDiscoveryFail', error)
      }
    },
    stopScan: async () => bluetooth?.stopSearch().catch(() => {}),

    /** The printer is ready once this resolves. */
    async connect(deviceId: string): Promise<'ok' | 'already'> {
      manage.deviceId = deviceId
      await manage.stopScan()
      if (manage.isReadyDevice(deviceId)) return 'already'
      /** Nobody waits for a printer once another one is wanted. */
      const failed = (event: string, error: unknown) => {
        if (manage.deviceId === deviceId) manage.emit(event, error)
        throw error
      }
      try {
        await manage.executeBleFunc(async () => {
          await manage.deconnect(deviceId).catch(() => {})
          await pause(200)
          await bluetooth!.connect(deviceId, 3000, () => {
            manage.setReadyDevice(deviceId, false)
            manage.emit('onBLEConnectionStateChange', { deviceId, connected: false })
          })
        })
      } catch (error) {
        failed('onBluetoothConnectFail', error)
      }
      try {
        const found = await allCharacteristics(deviceId)
        if (manage.deviceId !== deviceId) throw new Error('another printer is wanted')
        manage.characteristics = offered(found)
      } catch (error) {
        void manage.deconnect(deviceId).catch(() => {})
        failed('onBLEDeviceServicesFail', error)
      }
      manage.setReadyDevice(deviceId, true)
      return 'ok'
    },
    async deconnect(deviceId: string) {
      manage.setReadyDevice(deviceId, false)
      await bluetooth?.disconnect(deviceId)
    },

    async sendData(bytes: Uint8Array) {
      let failures = 0
      for (let start = 0; start < bytes.length;) {
        if (start || failures) await pause(sliceGap)
        try {
          await bluetooth!.write(manage.deviceId, manage.characteristics.write!, bytes.slice(start, start + sliceLength))
          start += sliceLength
        } catch (error) {
          if (++failures <= toleratedFailures) continue
          manage.emit('onWriteBLECharacteristicValueFail', error)
          throw error
        }
      }
    },

    createPrinterCommand: (device: PrinterDevice): CommandSet =>
      device.specification === 58 ? Printer58Command() : PrinterCommand(device.specification),
    createPrinterTemplate: createRenderer,
  }

  async function allCharacteristics(deviceId: string): Promise<Characteristic[]> {
    for (let reads = 1; reads <= serviceReads; reads++) {
      const found = await bluetooth!.characteristics(deviceId)
      if (found.length) return found
      await pause(200)
    }
    throw new Error('the printer offers nothing')
  }
  return manage
}

/** For each thing that a printer offers, the last characteristic that does. */
function offered(found: Characteristic[]): Record<string, Target> {
  const offers = found.flatMap(({ properties, ...target }) =>
    Object.entries(properties).flatMap(([name, offered]) => (offered === true ? [[name, target] as const] : [])),
  )
  return Object.fromEntries(offers)
}

export type PrinterManage = ReturnType<typeof PrinterManage>
