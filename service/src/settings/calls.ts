import type { SettingsCalls } from '@velmora/contract/settings'
import { z } from 'zod'
import { calls } from '../platform/calls'
import { groupNames, readGroup, saveGroup } from './groups'

const key = z.enum(groupNames)

export default calls<SettingsCalls>({
  '/setting': { input: z.object({ key }), run: readGroup },
  '/setting/post': { writes: true, input: z.looseObject({ key }), run: saveGroup },
})
