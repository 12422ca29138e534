import { CouponType } from '@velmora/contract/codes'
import type { LaundryGarment, LaundryQuote, TakenHangers } from '@velmora/contract/laundry/orders'
import { LaundrySettingType, type LaundryAddon, type LaundryParam } from '@velmora/contract/laundry/settings'
import type { MemberRecord } from '@velmora/contract/members/profile'
import { asMoney, sum } from '@velmora/contract/money'
import type { BillCoupon } from '@velmora/contract/sales/bill'
import type { Flag, Id } from '@velmora/contract/wire'
import { computed, reactive, ref, shallowRef } from 'vue'
import { LaundryApi } from '@/api/catalogue'
import { useOpenForm } from '@/api/openForm'
import { toast } from '@/platform/feedback'
import { useAsk, useBackAfter, useTimers } from '@/platform/screen'
import { back, relaunch } from '@/platform/stack'
import { useDeposits } from '@/sales/bill/useDeposits'
import { usePricing } from '@/sales/bill/usePricing'
import { useConsent } from '@/sales/deduct/useConsent'
import { noneWanted } from '@/sales/offers/choice'
import { useCollect } from '@/sales/pay/useCollect'
import { fromOrder, newGarments, priceWithAddons, sentGarments, surcharge, type Garment, type IntakeLine } from './garments'

interface Clothes {
  lines: (IntakeLine | LaundryGarment)[]
  /** What had been noted before more clothes were added. */
  noted?: Garment[]
  /** Of clothes that were washed first, and are paid now. */
  orderId?: Id
  came_at?: string
  member?: Pick<MemberRecord, 'id' | 'name' | 'mobile'>
}

/** What washing these clothes costs, and how it is paid. */
export function useLaundryBill({ lines, noted, orderId, came_at, member }: Clothes) {
  const ask = useAsk()
  const { after } = useTimers()
  const backAfter = useBackAfter()
  const { price, prepare } = usePricing()
  const garments = ref(orderId ? fromOrder(lines as LaundryGarment[]) : newGarments(lines as IntakeLine[], noted))
  const quote = shallowRef<LaundryQuote>()
  const choices = reactive({
    use_card: 1 as Flag,
    money_reward_switch: 1 as Flag,
    /** 2: nothing new is taken up, since the cashier has decided. */
    secend: 1 as 1 | 2,
    /** The best that the store offers: nobody declines it here, so a mistyped price must not either. */
    full_minus_id: 0,
    coupon_discount_id: '' as Id | string,
    coupon_full_minus_id: '' as Id | string,
  })

  const body = () => ({
    ...choices,
    id: orderId ?? ('' as const),
    ...(member && { users_id: member.id }),
    products: sentGarments(garments.value),
  })

  async function reprice() {
    const { code, msg, data } = await price(() => LaundryApi.preview(body()))
    if (code < 0) {
      toast(msg)
      // What was never priced cannot be paid here: another phone may have done so.
      return void (quote.value ?? backAfter(2000))
    }
    quote.value = data
    garments.value.forEach((garment, place) => {
      const quoted = data.products[place]!
      Object.assign(garment, { quoted, price: quoted.price, old_price: quoted.old_price, addons: quoted.addons })
    })
    const { coupon_discount_money_use_id, coupon_full_minus_use_id, money_reward } = data
    Object.assign(choices, {
      coupon_discount_id: coupon_discount_money_use_id,
      coupon_full_minus_id: coupon_full_minus_use_id,
      money_reward_switch: Number(money_reward) > 0 ? 1 : 0,
    })
  }
  void reprice()

  const opening = asMoney(sum(garments.value.map(({ price, addons }) => (orderId ? price : priceWithAddons(price, addons)))))
  const deposits = useDeposits(
    () => quote.value?.real_collect ?? opening,
    () => member?.id,
    undefined,
    came_at,
  )

  /** Whoever chooses decides: nothing else is taken up beside it. */
  function choose(wish: Partial<typeof choices>) {
    Object.assign(choices, wish)
    void reprice()
  }

  const coupons = computed(() => {
    const { coupon_discount_canuse = [], coupon_full_minus_canuse = [] } = quote.value ?? {}
    return [...coupon_discount_canuse, ...coupon_full_minus_canuse]
  })
  const coupon = computed(() => coupons.value.find(({ id }) => id === choices.coupon_discount_id || id === choices.coupon_full_minus_id))
  const chooseCoupon = (one?: BillCoupon) =>
    choose({
      secend: one ? 1 : 2,
      coupon_discount_id: one?.type === CouponType.discount ? one.id : noneWanted,
      coupon_full_minus_id: one?.type === CouponType.fullMinus ? one.id : noneWanted,
    })

  const byCard = () => !!quote.value && (Number(quote.value.used_balance) > 0 || quote.value.products.some(({ use_card }) => use_card))
  const consent = useConsent(
    () => quote.value?.user?.id ?? 0,
    () => (byCard() && quote.value?.user) || {},
  )

  const collect = useCollect('laundry', {
    due: () => deposits.left,
    deposits,
    consent,
    async prepare() {
      // They may have been taken in unpaid, without a reply.
      if (ended.value || unpaid.posted || !(await unpaid.free()) || !(await prepare())) return false
      return !!quote.value || (toast('网速慢请稍候~'), false)
    },
    book: (payment, options) => {
      const bill = { ...body(), ...payment, payment: 1 as const, autograph: consent.autograph }
      return orderId ? LaundryApi.clothespayment(bill, options) : LaundryApi.postOrder(bill, options)
    },
    booked: ({ taken }) => done(taken),
    changed: () => void reprice(),
  })

  /** Washed first, paid when they are picked up. */
  const unpaid = useOpenForm<TakenHangers>({ booked: ({ taken }) => done(taken, '收衣成功') })
  const ended = ref(false)
  async function payLater() {
    if (ended.value || !(await collect.free()) || !(await prepare())) return
    const { code, msg, data } = await unpaid.post(options => LaundryApi.postOrder({ ...body(), payment: 0 }, options))
    if (code < 0) return toast(msg)
    done(data.taken, '收衣成功')
  }

  function done(taken: string[], text = '消费成功') {
    ended.value = true
    const ms = taken.length ? 4000 : 1500
    toast(taken.length ? `${text}，${taken.join('、')}已被占用，未上挂` : text, ms)
    // Clothes that have been paid at last are handed back on the screen beneath.
    after(ms, () => (orderId ? back() : relaunch('/pages/tabbar/home/index')))
  }

  const words = ref<LaundryParam[]>([])
  const offered = ref<LaundryAddon[]>([])
  void ask.patiently(() => LaundryApi.paramList()).then(({ code, data }) => code >= 0 && (words.value = data))
  void ask.patiently(() => LaundryApi.standAddonList()).then(({ code, data }) => code >= 0 && (offered.value = data))

  return reactive({
    garments,
    quote,
    choices,
    choose,
    reprice,
    coupons,
    coupon,
    chooseCoupon,
    deposits,
    consent,
    total: computed(() => quote.value?.total ?? opening),
    surcharge: computed(() => surcharge(garments.value.flatMap(({ addons }) => addons))),
    collect,
    payLater,
    words: (type: keyof typeof LaundrySettingType) => words.value.filter(one => one.type === LaundrySettingType[type]),
    offered,
  })
}
