import { onUnmounted, reactive } from 'vue'
import { hideLoading, showLoading, toast } from '@/platform/feedback'
import { switchOn, type PrinterDevice } from '@/platform/phone/bluetooth'
import { useTimers } from '@/platform/screen'
import { printer, printerManage } from './printer'
import { notRepetitionArrayList } from './printer/devices'
import { events } from './printer/events'

/** For so long the user waits for the first printer. */
const searchTime = 6000
/** And for so long one that is known may be found before others are offered. */
const knownTime = 2000

/** Whether Bluetooth is on; says so if it is not. */
export async function getopen(): Promise<boolean> {
  const on = await printerManage.isOn()
  if (!on) toast(switchOn())
  return on
}

/** Looks for printers, from which the user picks one. Goes with `modelBluetooth`. */
export function usePrinterSearch() {
  const { after, stop } = useTimers()
  const state = reactive({
    /** The chooser is shown. */
    isShowBlue: false,
    printerList: [] as PrinterDevice[],
    /** The printer that was bound when the search began. */
    bound: '',
  })
  /** The chooser opens at the next printer that is found. */
  let awaited = false
  /** A printer that is known gets the time to connect by itself. */
  let quiet = false
  let searching: ReturnType<typeof setTimeout> | undefined

  function show() {
    if (!awaited) return
    awaited = false
    ended()
    state.isShowBlue = true
  }

  function ended() {
    if (searching) hideLoading()
    stop(searching)
    searching = undefined
  }

  const listening = [
    events.on('search_bluetooth', () => {
      if (!awaited) return
      showLoading('搜索中~~~')
      stop(searching)
      searching = after(searchTime, () => (ended(), show()))
    }),
    events.on('onBluetooth', device => {
      state.printerList = notRepetitionArrayList(state.printerList, device)
      if (device.chosen || !awaited) return
      if (quiet) after(knownTime, () => printer.isConnecting() || show())
      else show()
    }),
    events.on('onBluetoothChange', ({ connected }) => connected && forget()),
    events.on('onBluetoothConnect', forget),
    events.on('onBluetoothFails', forget),
  ]

  /** Whatever was found or not, nobody waits for it any more. */
  function forget() {
    awaited = false
    ended()
  }

  function removeBindFunc() {
    for (const off of listening.splice(0)) off()
    ended()
  }
  onUnmounted(() => {
    removeBindFunc()
    void printerManage.stopScan()
  })

  return Object.assign(state, {
    removeBindFunc,
    /** Begins a search, with the bound printer first. */
    async search(waitForKnown = false) {
      showLoading('搜索中~~~')
      // It ends every connection, also that of the receipt that prints.
      await printer.idle()
      if (!listening.length) return
      const { id, brand } = printer.getBlueProp()
      state.printerList = []
      state.bound = id
      awaited = true
      quiet = waitForKnown && printer.isKnown()
      if (id) await printerManage.closeBluetooth()
      await printer.printerStart(brand)
    },
  })
}
