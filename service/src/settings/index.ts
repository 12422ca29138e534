import type { SettingsCalls } from '@velmora/contract/settings/index'
import type { Area } from '../platform/http/calls'
import groups from './groups'

export default {
  calls: {
    ...groups,
  },
} satisfies Area<SettingsCalls>
