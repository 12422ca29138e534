import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import { onUnmounted, reactive } from 'vue'
import { confirmed } from '@/platform/dialogs'
import { hideLoading, showLoading } from '@/platform/feedback'
import type { PrinterDevice } from '@/platform/phone/bluetooth'
import { useTimers } from '@/platform/screen'
import { relaunch } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { printer, printerManage } from './printer'
import { events } from './printer/events'
import type { PrintKind, PrintMember } from './receipt/data'
import { getPrint, type Receipt } from './receipt/getPrint'
import { getopen, usePrinterSearch } from './usePrinterSearch'

/** Asks whoever got no receipt: once more, or home without it. */
export const askRetry = () => confirmed('蓝牙打印失败，是否链接其他设备？', '温馨提示', '继续链接', false, '返回首页')

/**
 * Prints the receipt of what has been sold, and goes home. Whatever goes wrong ends in a question: once more, or home without it.
 * Goes with `PrintTicket`, or with `modelBluetooth` where a receipt is printed once more.
 *
 *   const print = printReceipt()
 *   print.showPrint(record, PrintKind.deduction)
 */
export function printReceipt() {
  const { after } = useTimers()
  const chooser = usePrinterSearch()
  const state = reactive({
    /** Whether this bill gets a receipt. A phone that never had a printer does not look for one at each sale. */
    print_ticket: !!storage.get('print_ticket') && !!storage.get('bluetoothList')?.length,
  })
  let historyData: Receipt | undefined
  let printing = false
  let asking = false
  let closed = false

  function goHome() {
    chooser.removeBindFunc()
    hideLoading()
    relaunch('/pages/tabbar/home/index')
  }

  async function print() {
    if (printing || asking || closed || !historyData) return
    printing = true
    const printed = await printer.logTemplate(historyData)
    printing = false
    if (closed) return
    if (printed) goHome()
    else void showModel()
  }

  async function definitePrint(again = false) {
    if (!(await getopen())) return showModel()
    const { id } = printer.getBlueProp()
    if (id && printer.getIsBlueToothSign(id)) return print()
    await chooser.search(!again)
  }

  /** The receipt was not printed. */
  async function showModel() {
    if (asking || closed) return
    asking = true
    chooser.isShowBlue = false
    hideLoading()
    const goesOn = await askRetry()
    asking = false
    if (closed) return
    if (!goesOn) return goHome()
    await printer.closeBlue()
    await printerManage.closeBluetooth()
    after(1500, () => void definitePrint(true))
  }

  const listening = [
    events.on('onBluetoothChange', async ({ connected }) => {
      if (!connected || !historyData || asking || printing) return
      if (!chooser.isShowBlue) {
        showLoading('正在配置打印机')
        return after(2000, () => void print())
      }
      asking = true
      const goesOn = await confirmed('蓝牙已重新链接，是否继续打印', '温馨提示')
      asking = false
      if (!goesOn) return
      chooser.isShowBlue = false
      after(3000, () => void print())
    }),
    events.on('onBluetoothConnect', () => historyData && showModel()),
    events.on('onBluetoothFails', () => historyData && showModel()),
  ]
  onUnmounted(() => {
    closed = true
    for (const off of listening) off()
    if (historyData) hideLoading()
  })

  return Object.assign(state, {
    chooser,
    getopen,
    print_ticketClick: () => void (state.print_ticket = !state.print_ticket),
    async showPrint(record: ConsumptionRecord, kind: PrintKind, member?: PrintMember) {
      const receipt = getPrint(record, kind, member)
      // The one of the sale before may still print.
      showLoading('正在配置打印机')
      await printer.idle()
      if (closed) return
      historyData = receipt
      void definitePrint()
    },
    handleConnect(device: PrinterDevice) {
      if (printer.getIsBlueToothSign(device.id)) void print()
      else void printer.connectBluetooth(device)
    },
    /** The chooser was closed without a choice. */
    giveUp: () => historyData && showModel(),
  })
}

export type PrintReceipt = ReturnType<typeof printReceipt>
