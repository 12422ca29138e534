import type { PrintSettingCalls } from './settings'

export interface PrintingCalls extends PrintSettingCalls {}
