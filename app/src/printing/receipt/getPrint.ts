import type { ConsumptionRecord } from '@velmora/contract/sales/records'
import { isAdmin } from '@/platform/permission'
import { storage } from '@/platform/storage'
import { PrintKind, type PrintMember } from './data'
import type { ReceiptFields, ReceiptLayout } from './fields'
import { kinds } from './kinds'

const { carOrder, deduction, member: memberSale, cardSale } = PrintKind
/** The others know their member apart, if they have one. */
const withMember: PrintKind[] = [carOrder, deduction, memberSale, cardSale]

/** The receipt of what was sold. */
export function getPrint(record: ConsumptionRecord, kind: PrintKind, member?: PrintMember) {
  const { lines = [], ...kindFields } = kinds[kind](record)
  const user: PrintMember | undefined = withMember.includes(kind) ? record.user : member
  const store = storage.get('userinfo') || undefined
  const list: ReceiptFields = {
    name: store?.nickname,
    shopMobile: store?.contacts_mobile,
    shopregion: store?.address,
    qr: store?.qr_decode,
    shopCashier: isAdmin() ? 'Boss' : storage.get('admin_name'),
    userName: user?.name,
    userIntegral: user?.integral,
    dataTime: `消费时间:${record.created_at}`,
    ...kindFields,
    arrList: ([1, 2, 3, 4, 5] as const).filter(number => kindFields[`list${number}`]?.length),
  }
  const tem: ReceiptLayout = {
    title: { prop: 'name' },
    heading: { prop: 'heading' },
    center: [
      { toProp: 'cen-01', auth: 'name_switch', data: 'userName' },
      { toProp: 'cen-02', auth: 'integral_switch', data: 'userMoney' },
      { toProp: 'cen-03', auth: 'integral_switch', data: 'userIntegral' },
      { toProp: 'cen-04', auth: 'worker_switch', data: 'shopCashier' },
      { toProp: 'cen-05', auth: 'mobile_switch', data: 'shopMobile' },
      { toProp: 'cen-06', auth: 'address_switch', data: 'shopregion' },
    ],
    middle:
      kind === cardSale
        ? [
            { toProp: 'cou-01', data: 'money' },
            { toProp: 'cou-02', data: 'send_money' },
            { toProp: 'cou-03', data: 'duration' },
            { toProp: 'cou-04', data: 'dataTimePro' },
            { toProp: 'cou-05', data: 'additional' },
            { toProp: 'cou-06', data: 'balance' },
          ]
        : [],
    coupon: [
      { toProp: 'cou-08', data: 'total' },
      { toProp: 'cou-22', data: 'freight' },
      { toProp: 'cou-07', data: 'real_collect' },
      { toProp: 'cou-23', data: 'cash_back' },
      { toProp: 'cou-25', data: 'deposit' },
      { toProp: 'cou-06', data: 'discount' },
      { toProp: 'cou-09', data: 'coupon' },
      { toProp: 'cou-10', data: 'full_minius_info' },
      { toProp: 'cou-11', data: 'money_reward' },
      { toProp: 'cou-12', data: 'level_radio_price' },
      { toProp: 'cou-19', data: 'vip_discount' },
      { toProp: 'cou-20', data: 'card_discount' },
      { toProp: 'cou-21', data: 'counted' },
      { toProp: 'cou-04', data: 'payment_method' },
      { toProp: 'cou-13', data: 'paragraph' },
      ...lines,
      { toProp: 'cou-14', data: 'dataTime' },
      ...(kind === cardSale ? [{ toProp: 'cou-18', data: 'remark' } as const] : []),
    ],
  }
  return { list, tem }
}

export type Receipt = ReturnType<typeof getPrint>
