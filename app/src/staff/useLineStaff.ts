import type { StaffRow } from '@velmora/contract/staff/staff'
import { computed, reactive, ref, type Ref } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { onShow, useAsk } from '@/platform/screen'
import type { LineStaff, StaffChoice } from './lineStaff'
import { useCommission } from './useCommission'

type Bill = Parameters<ReturnType<typeof useCommission>>[0]

/**
 * The employees of one bill line, or of a whole bill, and what they earn by it: `bill` says what they are to be rewarded for.
 * Goes with `LineStaffEditor`. `count`: how many are served; somebody can only be chosen for some. Call `reckon` when something else has changed that their commissions depend on.
 */
export function useLineStaff(start: LineStaff[], bill: (staff: LineStaff[]) => Bill, count?: () => number | string) {
  const commission = useCommission()
  return useEarners(start, async staff => (staff.length ? (await commission(bill(staff)))?.[0] : undefined), count)
}

/** The same where something else reckons what they earn: `askEarnings` answers nothing when that fails, or was overtaken. */
export function useEarners(
  start: LineStaff[],
  askEarnings: (staff: LineStaff[]) => Promise<LineStaff[] | undefined>,
  count: () => number | string = () => 1,
) {
  const ask = useAsk()
  const staff = ref(start) as Ref<LineStaff[]>
  const everybody = ref<StaffRow[]>()

  async function load() {
    const { code, data } = await ask.patiently(() => ApiCatalogue.staff())
    everybody.value = code >= 0 ? data.all : []
    // Whoever was deleted meanwhile could not be taken off.
    const listedStaff = staff.value.filter(one => everybody.value!.some(({ id }) => id === one.id))
    if (code < 0 || listedStaff.length === staff.value.length) return
    staff.value = listedStaff
    // The others share what he would have earned.
    void reckon()
  }
  onShow(() => void load())

  /** What they earn is being asked. */
  const reckoning = ref(false)

  async function reckon() {
    const asked = staff.value
    reckoning.value = true
    const earned = await askEarnings(asked)
    reckoning.value = false
    // Somebody may have been added or taken off meanwhile.
    if (!earned || staff.value !== asked) return
    staff.value = earned.length ? earned : asked.map(one => ({ ...one, money: '', achievement: 0, typed: 0 }))
  }

  return reactive({
    staff,
    everybody: computed<StaffChoice[] | undefined>(() =>
      everybody.value?.map(one => ({ ...one, checked: staff.value.some(({ id }) => id === one.id) })),
    ),
    toggle(index: number) {
      if (!Number(count())) return toast('请选择本次数量')
      const { id, name, avatar, job_id, job } = everybody.value![index]!
      const others = staff.value.filter(one => one.id !== id)
      staff.value =
        others.length < staff.value.length ? others : [...others, { id, name, avatar, job_id, job, is_zd: 0, self: 0, money: '' }]
      void reckon()
    },
    reckon,
    reckoning,
  })
}

export type LineStaffs = ReturnType<typeof useLineStaff>
