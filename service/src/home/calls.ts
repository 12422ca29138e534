import type { HomeCalls } from '@velmora/contract/home'
import { z } from 'zod'
import { calls } from '../platform/calls'
import { id, json, page, text } from '../platform/input'
import { codePicture } from '../platform/qr'
import { closeAccount, emptyStore } from './closing'
import { feedback, feedbackList, tellService } from './feedback'
import { invitedMerchants } from './invites'
import { mailFailed } from './member-mail'
import { homeContent, noticeList, readNotice, serviceContact, tutorials } from './notices'
import { profile, saveProfile } from './profile'
import { storeInfo } from './store-info'

const one = z.object({ id })
const password = z.object({ password: z.string().max(200) })

export default calls<HomeCalls>({
  '/store/info': { input: z.object({}), run: storeInfo },
  '/store/reward_count': { run: async shop => ({ reward_count: 0, export_task: (await mailFailed(shop)) ? 1 : 0 }) },
  '/store/qrcode': { run: ({ store }) => ({ url: codePicture(`store/${store}`) }) },
  '/store/empty': { writes: true, admin: true, done: '数据已清空', input: password, steps: emptyStore },
  '/logoff': { writes: true, admin: true, input: password, steps: closeAccount },
  '/setting/app': { run: serviceContact },
  '/video': { input: z.object({ type: text(50) }), run: tutorials },
  '/edit/profile': { writes: true, input: profile, run: saveProfile },
  '/news/index1': { run: homeContent },
  '/news': { run: noticeList },
  '/news/info': { writes: true, input: one, run: readNotice },
  '/users/suggestion': { right: 'memberFeedback', input: z.object({ status: z.coerce.number(), ...page }), run: feedbackList },
  '/users/suggestion/info': { right: 'memberFeedback', input: one, run: feedback },
  '/suggestion/post': { writes: true, input: z.object({ content: text(2000, 1, '内容不能为空'), img: json(text(2000), '') }), run: tellService },
  '/invite/list': { input: z.object(page), run: invitedMerchants },
})
