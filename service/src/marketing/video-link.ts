import type { VideoLinkCalls } from '@velmora/contract/marketing/video-link'
import { z } from 'zod'
import { calls } from '../platform/http/calls'
import { text } from '../platform/input'
import { readSetting, saveSetting } from '../platform/settings'

const key = 'video_link'

export default calls<VideoLinkCalls>({
  '/bully/get': { right: 'tiktokScreen', run: shop => readSetting(shop, key, { content: '' }) },
  '/bully/set': {
    writes: true,
    right: 'tiktokScreen',
    input: z.object({ content: text(5000) }),
    run: async (shop, sent) => (await saveSetting(shop, key, sent), null),
  },
})
