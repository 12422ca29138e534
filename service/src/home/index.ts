import type { HomeCalls } from '@velmora/contract/home/index'
import type { Area } from '../platform/http/calls'
import closing from './closing'
import feedback from './feedback'
import invites from './invites'
import { mailMembers } from './member-mail'
import notices, { publishNotice, setContact } from './notices'
import store from './profile'
import { app_suggestion, invite } from './schema'

export default {
  calls: {
    ...closing,
    ...feedback,
    ...invites,
    ...notices,
    ...store,
  },
  jobs: [mailMembers],
  acts: [publishNotice, setContact],
  keptOnClearing: [app_suggestion, invite],
} satisfies Area<HomeCalls>
