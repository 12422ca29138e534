import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Bluetooth, Characteristic } from '@/platform/phone/bluetooth'
import { filterBlues, notRepetitionArrayList } from './devices'
import { PrinterManage } from './PrinterManage'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const offers = (characteristicId: string, ...names: string[]): Characteristic => ({
  serviceId: 'ff00',
  characteristicId,
  properties: Object.fromEntries(names.map(name => [name, true])),
})

/** Two printers; `written` says after how many ms each slice came. */
function counter() {
  const written: [number, number][] = []
  const begun = Date.now()
  const bluetooth = {
    open: vi.fn(async () => {}),
    close: vi.fn(async () => {}),
    search: vi.fn(async () => {}),
    stopSearch: vi.fn(async () => {}),
    connect: vi.fn(async (_: string, __: number, ___: () => void) => {}),
    disconnect: vi.fn(async () => {}),
    characteristics: vi.fn(async (id: string) => [offers(`${id}-in`, 'read'), offers(`${id}-out`, 'write')]),
    write: vi.fn(async (_: string, __: unknown, bytes: Uint8Array) => void written.push([Date.now() - begun, bytes.length])),
  } satisfies Bluetooth
  const manage = PrinterManage(async () => bluetooth)
  const events: string[] = []
  for (const event of ['onBluetoothConnectFail', 'onBLEDeviceServicesFail', 'onWriteBLECharacteristicValueFail']) {
    manage.bind(`${event}.ps`, () => events.push(event))
  }
  return { bluetooth, manage, written, told: events }
}

/** How it ends, however long that takes. */
async function end(work: Promise<unknown>) {
  const ended = work.then(
    value => value,
    (error: Error) => error.message,
  )
  await vi.runAllTimersAsync()
  return ended
}

test('a printer gets 20 bytes at a time, 30 ms apart', async () => {
  const { manage, written } = counter()
  await manage.openBluetooth()
  await end(manage.sendData(new Uint8Array(20)))
  await end(manage.sendData(new Uint8Array(41)))
  expect(written).toEqual([
    [0, 20],
    [0, 20],
    [30, 20],
    [60, 1],
  ])
})

test('a receipt survives 50 failed writes in all, not 51', async () => {
  const { bluetooth, manage, told: events } = counter()
  /** The first write of each slice fails. */
  const halting = () => {
    let writes = 0
    bluetooth.write.mockImplementation(async () => {
      if (writes++ % 2 === 0) throw new Error('busy')
    })
  }
  await manage.openBluetooth()
  halting()
  expect([await end(manage.sendData(new Uint8Array(50 * 20))), events]).toEqual([undefined, []])
  halting()
  expect([await end(manage.sendData(new Uint8Array(51 * 20))), events]).toEqual(['busy', ['onWriteBLECharacteristicValueFail']])
})

test('a printer is ready once it says where to write, until it drops', async () => {
  const { bluetooth, manage, told: events } = counter()
  bluetooth.characteristics.mockResolvedValueOnce([]).mockResolvedValueOnce([])
  expect(await end(manage.connect('A'))).toBe('ok')
  expect([bluetooth.characteristics.mock.calls.length, manage.isReadyDevice('A')]).toEqual([3, true])
  expect(await end(manage.connect('A'))).toBe('already')
  expect(bluetooth.connect).toHaveBeenCalledTimes(1)

  // The next one offers less: nothing of the first is left.
  bluetooth.characteristics.mockResolvedValue([offers('B-out', 'write')])
  await end(manage.connect('B'))
  expect(manage.characteristics).toEqual({ write: { serviceId: 'ff00', characteristicId: 'B-out' } })
  bluetooth.connect.mock.lastCall![2]()
  expect(manage.isReadyDevice('B')).toBe(false)

  bluetooth.connect.mockRejectedValueOnce(new Error('out of reach'))
  expect(await end(manage.connect('B'))).toBe('out of reach')
  bluetooth.characteristics.mockResolvedValue([])
  expect(await end(manage.connect('B'))).toBe('the printer offers nothing')
  expect(events).toEqual(['onBluetoothConnectFail', 'onBLEDeviceServicesFail'])
})

test('of two printers the one that was wanted last is connected', async () => {
  const { manage, told: events } = counter()
  const first = manage.connect('A').catch(() => 'given up')
  const second = manage.connect('B')
  expect([await end(first), await end(second), events]).toEqual(['given up', 'ok', []])
  expect([manage.isReadyDevice('A'), manage.characteristics.write?.characteristicId]).toEqual([false, 'B-out'])
})

test('found devices: named by what they have, each listed once', () => {
  expect(filterBlues({ deviceId: 'A1', name: 'P58', uuids: ['x'] })).toMatchObject({
    id: 'A1',
    brand: 'P58',
    model: 'P58',
    specification: 58,
  })
  expect(filterBlues({ deviceId: 'A1', localName: 'Local' }, 80)).toMatchObject({ brand: 'Local', model: 'Local', specification: 80 })
  const [a, b, c] = ['A', 'B', 'C'].map(deviceId => filterBlues({ deviceId }))
  expect(notRepetitionArrayList([a!, b!, c!], b!).map(({ id }) => id)).toEqual(['A', 'C', 'B'])
})
