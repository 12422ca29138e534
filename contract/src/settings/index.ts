import type { BranchCalls } from './branches'
import type { SettingGroupCalls } from './groups'
import type { OperatorCalls } from './operators'
import type { SelfServiceCalls } from './self-service'

export interface SettingsCalls extends BranchCalls, OperatorCalls, SelfServiceCalls, SettingGroupCalls {}
