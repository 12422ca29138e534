import type { SettingGroupCalls } from './groups'

export interface SettingsCalls extends SettingGroupCalls {}
