import type { CardType } from '@velmora/contract/cards/types'
import { CardKind, CardSaleKind } from '@velmora/contract/codes'
import type { MemberRecord } from '@velmora/contract/members/profile'
import { asMoney } from '@velmora/contract/money'
import { jsonText, type Id, type Money } from '@velmora/contract/wire'
import { computed, reactive, toRefs, watch } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { nextStep, usableCards } from '@/cards/usable'
import { DateMode, today } from '@/components/dates/dateTimePicker/wheel'
import { useUnfinished } from '@/components/forms/useUnfinished'
import { Toast, toast } from '@/platform/feedback'
import { may } from '@/platform/permission'
import { offer, useAsk, useBackAfter, useBusy, useTimers } from '@/platform/screen'
import { back, relaunch, replace } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { PrintKind } from '@/printing/receipt/data'
import { useFinishSale } from '@/printing/useFinishSale'
import { useConsent } from '@/sales/deduct/useConsent'
import { useCollect } from '@/sales/pay/useCollect'
import { needsStaff, sentStaff, signedInStaff, withEarnings } from '@/staff/lineStaff'
import { useCommission } from '@/staff/useCommission'
import { countsBody, formOf, isBegun, newSaleForms, saleBasis, sellers, sharedBody, takesBalance, valueBody } from './saleForms'

interface Buyer {
  /** The member who buys; nobody knows a new one yet. */
  id?: Id
  /** Saves a new member before he pays; answers whether that worked. */
  save?: () => Promise<boolean>
  /** The sale was opened from his page, and leads back there. */
  fromHisPage?: boolean
  /** Only cards are sold here, and that is all: the screen goes back. */
  cardOnly?: boolean
}

const home = '/pages/tabbar/home/index'

/** What the user may sell, by the names that the two screens give it. */
function modesOf(known: boolean, cardOnly: boolean): [CardSaleKind, string][] {
  const [counts, value] = [may('addCount'), may('addMoney')]
  const plain = !known || (counts && value)
  const all: [CardSaleKind, string, boolean][] = [
    [CardSaleKind.card, plain ? '办理卡项' : '电子卡项', true],
    [CardSaleKind.counts, plain ? '充次数' : '快速充次', counts && !cardOnly],
    [CardSaleKind.storedValue, plain ? '充余额' : '快速充值', value && !cardOnly],
  ]
  return all.flatMap(([mode, name, offered]) => (offered ? [[mode, name]] : []))
}

/** Sells a card, counts or stored value to a member. Goes with `CardSaleForm`, which says whether its fields are filled in. */
export function useCardSale({ id, save, fromHisPage = false, cardOnly = false }: Buyer) {
  const ask = useAsk()
  const commission = useCommission()
  const { after, stop } = useTimers()
  const backAfter = useBackAfter()
  const { once } = useBusy()
  const opened = today(DateMode.second)

  const modes = modesOf(!!id, cardOnly)
  const remembered = Number(storage.get('optIndex'))

  const sale = reactive({
    optIndex: modes.find(([mode]) => mode === remembered)?.[0] ?? CardSaleKind.card,
    ...newSaleForms(opened, signedInStaff()),
    users_id: id,
    /** Typed for a member who has no number. */
    mobile: '',
    /** From now on he signs for what his cards pay. */
    swictch: false,
    Memberinformation: { name: '' } as Partial<MemberRecord>,
    /** The chosen card of the catalogue, and its price there. */
    productsList: undefined as CardType | undefined,
    receivable: '' as Money | '',
    /** 2: the member takes the card's grade in place of his own. */
    level_type: 1 as 1 | 2,
    itemTtems: [{ name: '' }, { name: '' }],
    asksLevel: false,
    /** It is sold: what comes next? */
    loginOutShow: false,
  })
  const form = computed(() => formOf(sale, sale.optIndex))
  const popup = { open: () => void (sale.asksLevel = true) }

  /** Takes over what the service knows of the member. */
  async function details(member: Id) {
    sale.users_id = member
    const { code, data } = await ask.patiently(() => ApiCatalogue.usersinfo({ id: member }))
    if (code < 0) return
    sale.Memberinformation = data.user
    sale.itemTtems[0]!.name = data.user.level.name ? `${data.user.level.name}(原等级)` : ''
  }
  if (id) void details(id)

  /** Asks what the sellers earn by now. */
  async function getorderCard() {
    const { optIndex: event, info } = sale
    const sold = form.value
    const { staff } = sold
    const card_id = event === CardSaleKind.card ? info.card_id || null : null
    if (!staff.length || (event === CardSaleKind.card && !card_id)) return
    const [earned] =
      (await commission({
        type: 'open',
        event,
        card_id,
        users_id: sale.users_id ?? null,
        card: jsonText({ ...(card_id && { card_id }), price: saleBasis(sale, event), number: 1, staff: sentStaff(staff) }),
      })) ?? []
    // Others may have been chosen meanwhile.
    if (earned && sold.staff === staff) Object.assign(sold, sellers(withEarnings(staff, earned)))
  }

  // What is topped up is what is paid, unless another amount was agreed on.
  for (const topUp of [sale.FollowCardOne, sale.FollowCard])
    watch(
      () => topUp.money,
      money => (topUp.real_collect = money),
    )
  // The sellers are rewarded once the amount stands.
  let typing: ReturnType<typeof after> | undefined
  watch([() => sale.optIndex, () => saleBasis(sale, sale.optIndex)], () => {
    stop(typing)
    typing = after(500, () => void getorderCard())
  })

  const finish = cardOnly ? undefined : useFinishSale(PrintKind.cardSale, '办卡成功')
  const consent = useConsent(
    () => sale.users_id!,
    () => ({ password_open: sale.Memberinformation.password_open }),
  )
  const collect = useCollect(() => (cardOnly ? 'cardOnly' : sale.optIndex === CardSaleKind.storedValue ? 'topUp' : 'card'), {
    print: finish?.print,
    due: () => asMoney(Number(form.value.real_collect) || 0),
    balance: () => takesBalance(sale, sale.optIndex),
    consent,
    async prepare() {
      if ((save && !(await save())) || !(await fields.filled())) return false
      const missing = whatIsMissing()
      if (missing) toast(missing)
      return !missing
    },
    book(payment, options) {
      const { users_id, mobile, swictch } = sale
      const body = { ...sharedBody(form.value, opened), users_id: users_id!, mobile, swictch, ...payment }
      if (sale.optIndex === CardSaleKind.counts) return ApiCatalogue.usersCardPost1({ ...body, ...countsBody(sale.FollowCardOne) }, options)
      if (sale.optIndex === CardSaleKind.storedValue)
        return ApiCatalogue.usersCardPost1({ ...body, ...valueBody(sale.FollowCard) }, options)
      const { level_type, info } = sale
      return ApiCatalogue.usersCardPost({ ...body, card_id: info.card_id, level_type }, options)
    },
    booked(sold) {
      finished()
      if (finish?.print.print_ticket) return void finish(sold)
      toast('办卡成功', 1000)
      if (cardOnly) return void backAfter(1000)
      storage.set('optIndex', sale.optIndex)
      if (sale.optIndex === CardSaleKind.card && sale.info.card_type === CardKind.equity) after(1000, () => relaunch(home))
      else sale.loginOutShow = true
    },
  })

  const finished = useUnfinished('办卡', () => !!sale.info.card_id || isBegun(sale.FollowCardOne) || isBegun(sale.FollowCard))

  function whatIsMissing(): string | undefined {
    const { optIndex, info, FollowCardOne } = sale
    if (optIndex === CardSaleKind.card && !info.card_id) return '请选择卡项'
    if (optIndex === CardSaleKind.counts && !FollowCardOne.product.length) return '请选择充次项目'
    if (optIndex === CardSaleKind.counts && !Number(FollowCardOne.money)) return '请输入充值金额'
    if (collect.arrears && Number(collect.owed) > Number(form.value.real_collect)) return '欠款不能大于应收金额'
    if (needsStaff() && !form.value.staff.length) return '请选择售卡员工'
  }

  /** Whether a grade changes is asked for each card, and an end that the form shows no more does not hold. */
  watch(
    () => sale.info.card_id,
    () => {
      sale.level_type = 1
      if (sale.info.card_type !== CardKind.value) sale.info.valid_date = ''
    },
  )
  /** Each way of selling owes for itself. */
  watch(
    () => sale.optIndex,
    () => Object.assign(collect, { arrears: false, owed: '' }),
  )

  /** `filled` is set by the form. */
  const fields = { filled: () => Promise.resolve(true) }

  /** After the sale: on to a deduction from the member's cards. */
  const loginOutConfirm = once(async () => {
    if (!may('deductCard')) return Toast()
    const { code, data } = await ask(ApiCatalogue.usersCard({ users_id: sale.users_id!, page: 1, limit: 999 }))
    if (code < 0) return
    const step = nextStep(usableCards(data, true), sale.users_id!, '', true)
    if (step.refusal === undefined) replace(step.path, step.params)
    else toast(step.refusal, 3000)
  })

  function loginOutCancel() {
    sale.loginOutShow = false
    if (fromHisPage) back()
    else relaunch(home)
  }

  return reactive({
    page: offer({ ...toRefs(sale), popup, getorderCard, details }),
    ...toRefs(sale),
    modes,
    form,
    collect,
    consent,
    fields,
    details,
    loginOutConfirm,
    loginOutCancel,
    cancelText: fromHisPage ? '会员详情' : '返回首页',
  })
}

export type CardSale = ReturnType<typeof useCardSale>
