import { CardKind } from '@velmora/contract/codes'
import { fullName } from '@velmora/contract/items/products'
import type { HeldCardCalls, MemberCard } from '@velmora/contract/members/cards'
import type { MemberRecord } from '@velmora/contract/members/profile'
import { jsonText, type Id } from '@velmora/contract/wire'
import { computed, ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { useRecordForm } from '@/components/forms/useRecordForm'
import { useUnfinished } from '@/components/forms/useUnfinished'
import { countOf } from '@/items/choose/useCart'
import { platesOf } from '@/members/form/vehicle'
import { toast } from '@/platform/feedback'
import { useAsk, useScreen } from '@/platform/screen'
import { now } from '@/platform/time'
import { serveAll, staffOfLines } from '@/sales/bill/saleLine'
import { needsStaff, signedInStaff, withEarnings, type LineStaff } from '@/staff/lineStaff'
import { useCommission } from '@/staff/useCommission'
import { countWithin, limitOf, newCountLine, rewardFor, type CountLine } from './countLine'

type Card = Omit<HeldCardCalls['/users/card/info']['data']['info'], 'products'> & { products: CountLine[] }

const served = ({ numberadd, staff }: CountLine) => numberadd > 0 && staff.length > 0

/** What is taken off a card that pays with counts, and what is said of that. */
export function useCountDeduction(users_id: Id, item: MemberCard, plate: string) {
  const form = useRecordForm()
  const commission = useCommission()
  const ask = useAsk()
  const card = ref<Card>()

  const page = useScreen({
    CardLsit: card,
    member: {} as Partial<MemberRecord>,
    plates: [] as string[],
    car_number: plate,
    /** Who served the whole bill. */
    PerformanceList: [] as LineStaff[],
    images: [] as { url: string }[],
    created_at: '',
    order_no: '',
    remark: '',
    list: computed(() => card.value?.products ?? []),
    /** The box set that is used up with this bill. */
    closes: undefined as Id | undefined,
    getorder,
    updateCommissions,
    count,
    countBeside,
    complete,
    deductionBody,
    refresh,
    form,
  })

  void form.load(
    async () => {
      const [card, member] = await Promise.all([ApiCatalogue.usersCardInfo({ id: item.id }), ApiCatalogue.usersinfo({ id: users_id })])
      if (!card || !member) return false
      return { data: { ...(card.data.code < 0 ? card.data : member.data), data: { ...card.data.data, ...member.data.data } } }
    },
    data => open(data.info, data.user),
  )

  function open(card: HeldCardCalls['/users/card/info']['data']['info'], member: MemberRecord) {
    page.CardLsit = { ...card, products: card.products.map(newCountLine) }
    page.member = member
    page.plates = platesOf(member, plate)
    page.car_number ||= page.plates.length === 1 ? page.plates[0]! : ''
    page.PerformanceList = signedInStaff()
    if (page.PerformanceList.length) getorder()
  }

  /** Another phone may have taken from the card, or this one added to it. */
  async function refresh() {
    const { code, data } = await ask(ApiCatalogue.usersCardInfo({ id: item.id }))
    if (code < 0) return
    page.CardLsit!.surplus_number = data.info.surplus_number
    const lines = data.info.products
    for (const line of page.list) line.number = lines.find(({ id }) => id === line.id)?.number ?? 0
    page.list.push(...lines.filter(({ id }) => !page.list.some(line => line.id === id)).map(newCountLine))
  }

  function getorder(dropped?: LineStaff[]) {
    serveAll(page.list, page.PerformanceList, dropped, true)
    void updateCommissions()
  }

  let latest = 0
  /** Asks what everybody earns by now. */
  async function updateCommissions() {
    const request = ++latest
    const kind = item.card_type
    const lines = page.list.filter(served)
    for (const group of kind === CardKind.boxSet ? lines.map(line => [line]) : lines.length ? [lines] : []) {
      const earned = await commission(rewardFor(users_id, kind, group))
      if (request !== latest) return
      group.forEach((line, place) => (line.staff = withEarnings(line.staff, earned?.[place])))
    }
  }

  /** How many are taken of the other items. */
  function countBeside(line: CountLine): number {
    return countOf(page.list.filter(other => other !== line).map(({ numberadd }) => ({ number: numberadd })))
  }

  function count(line: CountLine, wanted: number | string) {
    const { card_type, end_time, surplus_number } = page.CardLsit!
    const ended = card_type === CardKind.duration && end_time * 1000 < now()
    const limit = ended ? line.numberadd : limitOf(line, card_type, surplus_number - countBeside(line))
    line.numberadd = countWithin(limit, wanted, line.numberadd, ended ? '时长卡已到期' : undefined)
    void updateCommissions()
  }

  /** Whether anything can be deducted; says what is missing. */
  function complete(): boolean {
    const missing =
      needsStaff() && !page.list.some(({ staff }) => staff.length)
        ? '请选择业绩员工'
        : !page.list.length
          ? '请选择商品/项目'
          : !page.list.some(({ numberadd }) => numberadd > 0) && '请选择扣次的项目'
    if (missing) toast(missing)
    return !missing
  }

  /** What is posted of it. */
  function deductionBody() {
    const lines = page.list.filter(({ numberadd }) => numberadd > 0)
    return {
      users_id,
      users_card_id: item.id,
      users_product: jsonText(lines.map(({ id, numberadd, product }) => ({ id, number: numberadd, price: product.price }))),
      staff_arr: staffOfLines(
        lines.map(({ product, numberadd, staff }) => ({
          id: product.id,
          name: fullName(product),
          price: product.price,
          number: numberadd,
          staff,
        })),
      ),
      remark: page.remark,
      order_no: page.order_no,
      created_at: page.created_at,
      images: page.images.map(({ url }) => url).join(','),
    }
  }

  useUnfinished('扣卡', () => !!(page.remark || page.order_no || page.images.length) || page.list.some(served))
  return page
}
