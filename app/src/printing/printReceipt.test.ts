import type { PrintSettings } from '@velmora/contract/printing/settings'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiCatalogue } from '@/api/catalogue'
import * as dialogs from '@/platform/dialogs'
import { phoneBluetooth } from '@/platform/phone/bluetooth'
import { topScreen } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { show } from '@/platform/testing'
import { printer } from './printer'
import { printReceipt, type PrintReceipt } from './printReceipt'
import { record } from './receipt/testing'

const reply = <T>(code: number, data: T = null as T) => Promise.resolve({ data: { code, msg: '', data } })
const bluetooth = {
  open: vi.spyOn(phoneBluetooth, 'open'),
  close: vi.spyOn(phoneBluetooth, 'close'),
  search: vi.spyOn(phoneBluetooth, 'search'),
  stopSearch: vi.spyOn(phoneBluetooth, 'stopSearch'),
  connect: vi.spyOn(phoneBluetooth, 'connect'),
  disconnect: vi.spyOn(phoneBluetooth, 'disconnect'),
  characteristics: vi.spyOn(phoneBluetooth, 'characteristics'),
  write: vi.spyOn(phoneBluetooth, 'write'),
}
const asked = vi.spyOn(dialogs, 'confirmed')
const settings = vi.spyOn(ApiCatalogue, 'printinfo')

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  vi.spyOn(ApiCatalogue, 'printsandbox').mockReturnValue(reply(0, { address: '' }))
  settings.mockReset().mockReturnValue(reply(0, { specs: '58', printer: '' } as PrintSettings))
  for (const spy of Object.values(bluetooth)) spy.mockReset().mockResolvedValue(undefined as never)
  bluetooth.search.mockImplementation(async found => found({ deviceId: 'A', name: 'P58' }))
  bluetooth.characteristics.mockResolvedValue([{ serviceId: '1', characteristicId: '2', properties: { write: true } }])
  asked.mockReset().mockResolvedValue(false)
})
afterEach(async () => {
  await printer.printerClose()
  vi.useRealTimers()
})

/** Prints a receipt; whoever is asked for a printer takes the first one, or none. */
async function print() {
  let receipt!: PrintReceipt
  const screen = show({ setup: () => ((receipt = printReceipt()), () => null) })
  receipt.showPrint(record(), 2)
  await vi.advanceTimersByTimeAsync(8000)
  if (receipt.chooser.isShowBlue) {
    const [first] = receipt.chooser.printerList
    receipt.chooser.isShowBlue = false
    if (first) receipt.handleConnect(first)
    else receipt.giveUp()
  }
  await vi.advanceTimersByTimeAsync(20_000)
  screen.close()
  return { questions: asked.mock.calls.map(([text]) => text), at: topScreen()!.path }
}
const home = '/pages/tabbar/home/index'
const failed = '蓝牙打印失败，是否链接其他设备？'

test('a receipt is printed by the printer that was chosen, and the next one at once', async () => {
  expect(await print()).toEqual({ questions: [], at: home })
  expect(bluetooth.write).toHaveBeenCalled()
  expect(await print()).toEqual({ questions: [], at: home })
  expect(bluetooth.search).toHaveBeenCalledTimes(1)
})

test('a receipt waits for the one of the sale before, which comes out whole', async () => {
  bluetooth.write.mockImplementationOnce(() => new Promise(resolve => setTimeout(resolve, 30_000)))
  await print()
  expect(bluetooth.write).toHaveBeenCalledTimes(1)
  expect(await print()).toEqual({ questions: [], at: home })
  const slices = bluetooth.write.mock.calls.map(([, , bytes]) => bytes.join())
  expect(slices.slice(0, slices.length / 2)).toEqual(slices.slice(slices.length / 2))
})

test('a printer that connects by itself is left to it when the user picks it, too', async () => {
  await print()
  const device = printer.getBlueProp()
  await printer.printerClose()
  bluetooth.connect.mockClear().mockImplementation(() => new Promise(resolve => setTimeout(resolve, 1000)))
  void printer.printerStart()
  await vi.advanceTimersByTimeAsync(500)
  void printer.connectBluetooth(device)
  await vi.advanceTimersByTimeAsync(5000)
  expect([bluetooth.connect.mock.calls.length, printer.getIsBlueToothSign(device.id)]).toEqual([1, true])
})

const never = () => Promise.reject(new Error('no'))
test.each<[string, () => unknown]>([
  ['Bluetooth is off', () => bluetooth.open.mockImplementation(never)],
  ['nothing can be searched for', () => bluetooth.search.mockImplementation(never)],
  ['the printer does not answer', () => bluetooth.connect.mockImplementation(never)],
  ['the printer offers nothing', () => bluetooth.characteristics.mockImplementation(never)],
  ['the settings do not load', () => settings.mockReturnValue(reply(-1))],
  ['the line drops halfway', () => bluetooth.write.mockResolvedValueOnce().mockImplementation(never)],
])('whoever gets no receipt is asked once, and goes home without it: %s', async (_, trouble) => {
  trouble()
  expect(await print()).toEqual({ questions: [failed], at: home })
})

test('where no printer is found, the one of before may come back', async () => {
  await print()
  await printer.printerClose()
  bluetooth.search.mockResolvedValueOnce()
  asked.mockResolvedValue(true)
  expect(await print()).toEqual({ questions: [failed, '蓝牙已重新链接，是否继续打印'], at: home })
})

test('receipts that a store always wants are printed by phones that have had a printer', async () => {
  storage.set('print_ticket', true)
  const wanted = () => {
    let receipt!: PrintReceipt
    show({ setup: () => ((receipt = printReceipt()), () => null) }).close()
    return receipt.print_ticket
  }
  expect(wanted()).toBe(false)
  storage.set('bluetoothList', [{ id: 'A', brand: 'P58', model: '', specification: 58 }])
  expect(wanted()).toBe(true)
})
