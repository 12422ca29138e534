import type { SettingsCalls } from '@velmora/contract/settings/index'
import type { Area } from '../platform/http/calls'
import branches from './branches'
import groups from './groups'
import operators from './operators'
import selfService from './self-service'

export default {
  calls: {
    ...branches,
    ...groups,
    ...operators,
    ...selfService,
  },
} satisfies Area<SettingsCalls>
