import type { PrinterManage } from '../printer/PrinterManage'
import type { PrintElement, Renderer } from './renderer'

/** Resolves once the printer has all of the receipt. */
export const PrinterService = ({ sendData }: PrinterManage, render: Renderer) => ({
  printer: (receipt: PrintElement[]) => sendData(render(receipt)),
})
