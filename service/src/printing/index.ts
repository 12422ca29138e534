import type { PrintingCalls } from '@velmora/contract/printing/index'
import type { Area } from '../platform/http/calls'
import settings from './settings'

export default { calls: { ...settings } } satisfies Area<PrintingCalls>
