import type { HomeCalls } from '@velmora/contract/home'
import { z } from 'zod'
import { calls } from '../platform/calls'
import { id, json, page, text } from '../platform/input'
import { feedback, feedbackList, tellService } from './feedback'
import { invitedMerchants } from './invites'
import { homeContent, noticeList, readNotice } from './notices'
import { profile, saveProfile } from './profile'
import { storeInfo } from './store-info'

const one = z.object({ id })

export default calls<HomeCalls>({
  '/store/info': { input: z.object({}), run: storeInfo },
  '/store/reward_count': { run: () => ({ reward_count: 0, export_task: 0 }) },
  '/edit/profile': { writes: true, input: profile, run: saveProfile },
  '/news/index1': { run: homeContent },
  '/news': { run: noticeList },
  '/news/info': { writes: true, input: one, run: readNotice },
  '/users/suggestion': { right: 'memberFeedback', input: z.object({ status: z.coerce.number(), ...page }), run: feedbackList },
  '/users/suggestion/info': { right: 'memberFeedback', input: one, run: feedback },
  '/suggestion/post': { writes: true, input: z.object({ content: text(2000, 1, '内容不能为空'), img: json(text(2000), '') }), run: tellService },
  '/invite/list': { input: z.object(page), run: invitedMerchants },
})
