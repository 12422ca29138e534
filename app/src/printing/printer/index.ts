// The app's printer: which one is bound, which ones were before, and the one receipt that prints.
import { Capacitor } from '@capacitor/core'
import type { PrintSettings } from '@velmora/contract/printing/settings'
import { ApiCatalogue } from '@/api/catalogue'
import { hideLoading, showLoading, toast } from '@/platform/feedback'
import { phoneBluetooth, switchedOff, switchOn, type Bluetooth, type FoundDevice, type PrinterDevice } from '@/platform/phone/bluetooth'
import { onPageNotFound } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { PrinterService } from '../paper/PrinterService'
import type { Receipt } from '../receipt/getPrint'
import { LogTemplate } from '../receipt/LogTemplate'
import { filterBlues } from './devices'
import { events } from './events'
import { PrinterManage } from './PrinterManage'

const paperWidth = 58
const unbound = (): PrinterDevice => ({ id: '', brand: '', model: '', specification: paperWidth })

/** A phone's own Bluetooth. At a desk the sandbox's printer where there is one, or else whatever the browser can do. */
async function findBluetooth(): Promise<Bluetooth> {
  if (Capacitor.isNativePlatform()) return phoneBluetooth
  const reply = await ApiCatalogue.printsandbox()
  if (!reply || reply.data.code < 0) throw new Error('nobody knows what there is')
  const { address } = reply.data.data
  browserAsks = !address
  return address ? (await import('./sandboxPrinter')).sandboxPrinter(address) : phoneBluetooth
}

export const printerManage = PrinterManage(findBluetooth)

let bound = unbound()
/** Printers that were connected before, the newest first. */
let historyConnect: PrinterDevice[] = storage.get('bluetoothList') || []
/** On its way to being connected. */
let connecting = ''
/** The receipt that prints. */
let job: Promise<boolean> | undefined
/** Searching opens the browser's own list. */
let browserAsks = false

async function link(device: PrinterDevice) {
  connecting = device.id
  // Why it failed, the manager tells by itself.
  const linked = await printerManage.connect(device.id).catch(() => undefined)
  if (connecting === device.id) connecting = ''
  hideLoading()
  if (!linked) return
  bound = device
  events.emit('onBluetoothChange', { deviceId: device.id, connected: true })
}

/** A printer that is known connects by itself. */
function onFound({ devices }: { devices: FoundDevice[] }) {
  for (const one of devices) {
    if (!one.name) continue
    const device = filterBlues(one, bound.specification)
    const known = bound.id || bound.brand ? [bound] : historyConnect
    const again = known.some(({ id, brand }) => id === device.id || brand === device.brand)
    if (one.chosen) void printer.connectBluetooth(device)
    else if (again && !connecting && !printerManage.isReadyDevice(device.id)) void link(device)
    events.emit('onBluetooth', device)
  }
}

function connectFailed(error: unknown) {
  hideLoading()
  toast('蓝牙链接失败')
  events.emit('onBluetoothConnect', error)
}

function searchFailed(error: { code?: number }) {
  hideLoading()
  toast(error.code === switchedOff ? switchOn() : '蓝牙链接异常')
  events.emit('onBluetoothFails', error)
}

/** Looks for the bound printer again when it has gone. */
async function dropped(change: { deviceId: string; connected: boolean }) {
  events.emit('onBluetoothChange', change)
  if (change.deviceId !== bound.id) return
  toast('蓝牙已断开')
  bound = unbound()
  await printerManage.closeBluetooth()
  // Not out of the blue, whatever the user is doing by then.
  if (!browserAsks) setTimeout(() => void printer.printerStart(), 1500)
}

printerManage.bind('onBluetoothDeviceFound.ps', onFound)
printerManage.bind('onBluetoothDevicesDiscoveryFail.ps', searchFailed)
printerManage.bind('onBluetoothConnectFail.ps', connectFailed)
printerManage.bind('onBLEDeviceServicesFail.ps', connectFailed)
printerManage.bind('onBLEConnectionStateChange.ps', dropped)

/** What the store wants on its receipts, or nothing when the service does not say. */
async function getAuthority(): Promise<PrintSettings | undefined> {
  const reply = await ApiCatalogue.printinfo()
  if (!reply || reply.data.code < 0) return undefined
  storage.set('print_ticket', reply.data.data.print_switch === 1)
  return reply.data.data
}

/** Whether the receipt was printed. */
async function print(receipt: Receipt): Promise<boolean> {
  try {
    showLoading('正在配置打印机')
    const settings = await getAuthority()
    const trouble = !settings ? '打印失败' : !bound.id ? '未添加打印机' : !printerManage.isReadyDevice(bound.id) ? '未链接打印机' : ''
    if (trouble || !settings) {
      toast(trouble, 3000)
      return false
    }
    showLoading('结账成功，正在打印~~~')
    await new Promise(resolve => setTimeout(resolve, 1000))
    const command = printerManage.createPrinterCommand({ ...bound, specification: Number(settings.specs) || paperWidth })
    const service = PrinterService(printerManage, printerManage.createPrinterTemplate(command))
    await service.printer(LogTemplate(settings, receipt).getTemplate())
    return true
  } catch {
    toast('打印失败')
    return false
  } finally {
    hideLoading()
  }
}

export const printer = {
  /** Looks for printers. The one of this name, or else the store's, connects by itself if it has been connected before. */
  async printerStart(name = '') {
    const wanted = name || (await getAuthority())?.printer
    const known = historyConnect.find(({ brand }) => brand === wanted)
    if (known) bound = known
    await printerManage.startScan()
  },

  /** Binds the printer that the user has chosen. */
  async connectBluetooth(device: PrinterDevice) {
    showLoading('正在链接蓝牙')
    // It is known, and was faster than the user.
    if (connecting === device.id) return
    if (bound.id) await printer.printerClose()
    historyConnect = [device, ...historyConnect.filter(({ id }) => id !== device.id)]
    storage.set('bluetoothList', historyConnect)
    bound = device
    await link(device)
  },

  /** Whether the receipt was printed. One that comes while another prints is dropped. */
  async logTemplate(receipt: Receipt): Promise<boolean> {
    if (job) return false
    job = print(receipt).finally(() => (job = undefined))
    return job
  },
  /** Resolves once no receipt prints. */
  async idle() {
    while (job) await job
  },

  getBlueProp: () => bound,
  getIsBlueToothSign: (deviceId: string) => !!printerManage.isReadyDevice(deviceId),
  /** Whether a printer was connected before, which will connect by itself. */
  isKnown: () => historyConnect.length > 0,
  isConnecting: () => !!connecting,

  closeBlue: async (deviceId = bound.id) => {
    if (deviceId) await printerManage.deconnect(deviceId).catch(() => {})
  },
  async printerClose() {
    const ready = historyConnect.filter(({ id }) => id !== bound.id && printerManage.isReadyDevice(id))
    for (const { id } of [...(bound.id ? [bound] : []), ...ready]) await printer.closeBlue(id)
    bound = unbound()
  },
}

onPageNotFound(() => void printer.printerClose())
