// Which functions the home screen offers, and in which order, for each trade.
import { IndustryId } from '@velmora/contract/codes'
import { staffRights } from '@velmora/contract/rights'
import Rooms from '~icons/lucide/armchair'
import Cash from '~icons/lucide/calculator'
import Booking from '~icons/lucide/calendar-clock'
import Car from '~icons/lucide/car'
import Tutorials from '~icons/lucide/circle-play'
import CardSale from '~icons/lucide/credit-card'
import Staff from '~icons/lucide/id-card'
import Marketing from '~icons/lucide/megaphone'
import Expenses from '~icons/lucide/notebook-pen'
import Items from '~icons/lucide/package'
import PickUp from '~icons/lucide/package-check'
import WalkIn from '~icons/lucide/receipt-japanese-yen'
import Deduct from '~icons/lucide/scan-line'
import Plate from '~icons/lucide/scan-text'
import Settings from '~icons/lucide/settings'
import Intake from '~icons/lucide/shirt'
import Mall from '~icons/lucide/shopping-bag'
import Chain from '~icons/lucide/store'
import Members from '~icons/lucide/users-round'
import Cards from '~icons/lucide/wallet-cards'
import type { MenuEntry } from '@/components/menus/menu'
import { offersTutorials } from '@/home/tutorials'
import { isAdmin, may } from '@/platform/permission'
import type { Counts } from './useHome'

const { carCare, education, laundry } = IndustryId

export function quickFunctions(industry_id: number): MenuEntry[] {
  const cardSale: MenuEntry = {
    text: '办卡/充值',
    icon: CardSale,
    needs: 'addCard',
    to: '/pages/tabbar/home/Fourfunctionsofhomepage/handleCardMemberAdd',
  }
  const deduct: MenuEntry = {
    text: '扣卡结账',
    icon: Deduct,
    needs: 'deductCard',
    to:
      industry_id === education
        ? '/pages/tabbar/home/MemberConsumption/batchCard'
        : '/pages/tabbar/home/MemberConsumption/MemberConsumption',
  }
  const walkIn: MenuEntry = {
    text: '零散收银',
    icon: WalkIn,
    needs: 'consume',
    to: '/pages/tabbar/home/Individualconsumption/fastConsumptionAdd',
  }
  if (industry_id === carCare)
    return [
      cardSale,
      deduct,
      walkIn,
      { text: '扫车牌', icon: Plate, needs: 'scanCarLicense', to: '/pages/tabbar/home/sweepPlate/sweepPlate' },
    ]
  if (industry_id === laundry)
    return [
      cardSale,
      deduct,
      { text: '收衣', icon: Intake, needs: 'deductCard', to: '/pages/tabbar/home/laundry/index' },
      { text: '取衣', icon: PickUp, needs: 'deductCard', to: '/pages/tabbar/home/takeVests/takeVests' },
    ]
  return [
    cardSale,
    deduct,
    walkIn,
    { text: '快速收银', icon: Cash, needs: 'cash', to: '/pages/tabbar/home/expressCheckout/expressCheckout' },
  ]
}

export function features(
  industry_id: number,
  counts: Pick<Counts, 'warning_count' | 'subscribe' | 'reward_count' | 'status1'>,
): MenuEntry[] {
  const first: MenuEntry[] = [
    {
      text: '会员管理',
      icon: Members,
      badge: Math.min(counts.warning_count, 99),
      to: '/pages/tabbar/home/MemberConsumption/Membermanagement',
    },
    { text: '项目商品', icon: Items, to: '/pages/tabbar/home/additem/Projectgoodsew_file' },
    { text: '预约管理', icon: Booking, badge: counts.subscribe, to: '/pages/tabbar/home/BookingManagement/BookingManagement' },
    { text: '营销裂变', icon: Marketing, badge: counts.reward_count, to: '/pages/tabbar/home/Marketingfission/Marketingfission' },
    { text: '员工管理', icon: Staff, needs: () => staffRights.some(may), to: '/pages/tabbar/home/EmployeeManagement/EmployeeManagement' },
    { text: '微商城', icon: Mall, badge: counts.status1, to: '/pages/tabbar/home/MicroMall/MicroMall' },
  ]
  const carOrders: MenuEntry = { text: '维保开单', icon: Car, needs: 'Billing', to: '/pages/tabbar/home/PickUp/index' }
  const rooms: MenuEntry = {
    text: '房台消费',
    icon: Rooms,
    needs: 'roomConsume',
    to: '/pages/tabbar/home/Roomandtableconsumption/Roomandtableconsumption',
  }
  const settings: MenuEntry[] = [
    {
      text: '会员卡设置',
      icon: Cards,
      needs: 'cardSetting',
      to: '/pages/tabbar/home/Fourfunctionsofhomepage/SelectCard',
      params: { type: 1 },
    },
    {
      text: '连锁管理',
      icon: Chain,
      needs: isAdmin,
      to: '/pages/tabbar/home/businessSettings/businessSettings',
    },
    { text: '系统设置', icon: Settings, to: '/pages/tabbar/home/Chainmanagement/Chainmanagement' },
  ]
  const expenses: MenuEntry = {
    text: '支出管理',
    icon: Expenses,
    needs: 'paySetting',
    to: '/pages/tabbar/home/PaymentManagement/PaymentManagement',
  }
  const tutorials: MenuEntry[] = offersTutorials()
    ? [{ text: '视频教程', icon: Tutorials, to: '/pages/tabbar/home/videoTutorial/videoTutorial' }]
    : []

  if (industry_id === carCare) return [...first, carOrders, ...settings, expenses, ...tutorials]
  if (industry_id === laundry) return [...first, ...settings, expenses, ...tutorials]
  return [...first, expenses, rooms, ...settings, ...tutorials]
}
