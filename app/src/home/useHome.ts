// What the home screen knows. It is asked anew each time the screen comes to the front; until then stands what was known.
import type { HomeBanner, Notice } from '@velmora/contract/home/notices'
import type { StoreInfoReply } from '@velmora/contract/home/store'
import type { SupplyCategory } from '@velmora/contract/mall/supply'
import type { Statistics } from '@velmora/contract/reports/statistics'
import { isLost } from '@velmora/contract/wire'
import { reactive } from 'vue'
import { getRegistrationID } from '@/account/push'
import { ApiCatalogue } from '@/api/catalogue'
import { checkUpdate } from '@/home/update'
import { appProperties } from '@/platform/phone/device'
import { onShow, useAsk, useTimers } from '@/platform/screen'
import { storage, type Stored } from '@/platform/storage'
import { statistics } from '@/reports/statistics'
import { mirrorSettings, mirrorStore } from './mirror'

export type Figures = Statistics['index1_2']

/** The last figures, for the next home screen of the same sign-in and store: most sales end with a new one. */
let last: { of: string; figures: Figures } | undefined
const signIn = () => `${storage.get('user_token')} ${storage.get('id')}`

/** What waits for somebody. */
export interface Counts extends Pick<
  StoreInfoReply,
  'warning_count' | 'subscribe' | 'users_suggest' | 'system_notice' | 'allocation' | 'stock_warn_count'
> {
  reward_count: number
  export_task: number
  /** Mall orders to ship. */
  status1: number
}

export interface Home {
  info: Stored['userinfo'] | undefined
  figures: Figures | undefined
  notices: Notice[]
  banners: HomeBanner[]
  /** Of the supply mall. */
  categories: SupplyCategory[]
  counts: Counts
}

export function useHome() {
  const ask = useAsk()
  const { after } = useTimers()
  const info = storage.get('userinfo') || undefined
  const home: Home = reactive({
    // After a change of the store it is still that of the other one.
    info: info?.id === storage.get('id') ? info : undefined,
    figures: last?.of === signIn() ? last.figures : undefined,
    notices: [],
    banners: [],
    categories: [],
    counts: {
      warning_count: 0,
      subscribe: 0,
      users_suggest: 0,
      system_notice: 0,
      allocation: 0,
      stock_warn_count: 0,
      reward_count: 0,
      export_task: 0,
      status1: 0,
    },
  })

  async function loadSettings() {
    const data = await ask.data(ApiCatalogue.setting({ key: 'payment_commission' }))
    if (data) mirrorSettings(data.setting)
  }

  /** Asks once more where no answer comes: without it a sale seems to be missing. */
  async function loadFigures(again = true) {
    const { code, data } = await ask(statistics('index1_2'))
    if (again && isLost(code)) after(3000, () => void loadFigures(false))
    if (code < 0) return
    home.figures = data
    home.counts.status1 = data.status1
    last = { of: signIn(), figures: data }
  }

  async function loadContent() {
    const { code, data } = await ask(ApiCatalogue.newsIndex1())
    if (code !== 0) return
    home.notices = data.new_list.list
    home.banners = data.banner_list
    home.categories = data.two
  }

  async function loadRewards() {
    const { code, data } = await ask(ApiCatalogue.storeRewardCount())
    if (code >= 0) Object.assign(home.counts, data)
  }

  async function loadStore() {
    const { code, data } = await ask(ApiCatalogue.personalinfo({ check: storage.get('check') ? 1 : 0 }))
    if (code < 0) return
    mirrorStore(data)
    if (data.edition.version_code > (await appProperties()).versionCode) void checkUpdate()
    const { info, warning_count, subscribe, users_suggest, system_notice, allocation, stock_warn_count } = data
    home.info = info
    Object.assign(home.counts, { warning_count, subscribe, users_suggest, system_notice, allocation, stock_warn_count })
  }

  onShow(() => {
    void getRegistrationID()
    void Promise.all([loadSettings(), loadFigures(), loadStore(), loadContent(), loadRewards()])
  })

  return { home, loadFigures }
}
