import type { CustomField } from '@velmora/contract/members/fields'
import type { MemberRecord } from '@velmora/contract/members/profile'
import type { Id } from '@velmora/contract/wire'
import { reactive, ref, watch } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { useRecordForm } from '@/components/forms/useRecordForm'
import { useUnfinished } from '@/components/forms/useUnfinished'
import { confirmed } from '@/platform/dialogs'
import { toast } from '@/platform/feedback'
import { useAsk, useScreen } from '@/platform/screen'
import { storage } from '@/platform/storage'
import { changesOf, draftOf, newMember, wrongPlate, type MemberDraft } from './draft'

/** Whether the user wants to go on with the member who has the number that was typed: the question says who that is. */
export const goesOnWith = ({ name, mobile }: MemberRecord, question: string) => confirmed(`${question}\n${name || mobile}`, '温馨提示')

/** A member in a form: a new one, or one that exists. `user` is where pickers put the referrer and the grade. */
export function useMemberForm(member: Id | undefined, start: Partial<MemberDraft> = {}) {
  const ask = useAsk()
  const form = useRecordForm()
  const page = useScreen({ user: newMember(start) })
  const id = ref(member)
  const fields = ref<CustomField[]>(member ? [] : storage.get('users_field') || [])
  /** His cards ask for a password already. */
  const passwordSet = ref(false)
  /** As the service has him. */
  let before: { user: MemberDraft; fields: CustomField[] } | undefined
  const finished = useUnfinished('备注', () => page.user.remark !== (before?.user.remark ?? ''))
  /** Ends once it is known whether somebody else has his number. */
  let looking: Promise<unknown> = Promise.resolve()

  /** Fills the form with a member, who is changed by it from now on. */
  function load(known: Id) {
    id.value = known
    void form.load(
      () => ApiCatalogue.usersinfo({ id: known }),
      ({ user, field }) => {
        Object.assign(page.user, draftOf(user))
        fields.value = field
        passwordSet.value = user.password_open === 2
        before = { user: draftOf(user), fields: field.map(one => ({ ...one })) }
      },
    )
  }

  if (member) load(member)
  else void loadFields()

  /** Those that stand already keep what has been typed. */
  async function loadFields() {
    const { code, data } = await ask(ApiCatalogue.usersfield())
    if (code >= 0) fields.value = data.list.map(field => fields.value.find(({ id }) => id === field.id) ?? field)
  }

  return reactive({
    page,
    id,
    user: page.user,
    fields,
    passwordSet,
    form,
    load,
    /** Tells of a member who has the number that is typed for a new one. */
    onKnown(found: (user: MemberRecord) => void, once = false) {
      let over = false
      async function look(mobile: string) {
        if (mobile.length !== 11 || id.value || over) return
        const { code, data } = await ask.patiently(
          () => ApiCatalogue.usersexist({ mobile }),
          () => page.user.mobile === mobile,
        )
        over = once && code >= 0
        if (code >= 0 && data.is_exist === 1 && page.user.mobile === mobile) found(data.user!)
      }
      watch(
        () => page.user.mobile,
        mobile => (looking = look(mobile)),
      )
    },
    lookedUp: () => looking,
    snapshot: () => ({ user: { ...page.user }, fields: fields.value.map(one => ({ ...one })) }),
    /** What the service does not know yet. */
    changes: () => changesOf(page.user, fields.value, before),
    /** He is with the service as he stood in this snapshot: the form changes him from now on. */
    saved(known: Id, snapshot: NonNullable<typeof before>) {
      id.value = known
      before = snapshot
    },
    /** Answers the member's id once he is saved. */
    async save(done: string, extra: object = {}): Promise<Id | undefined> {
      if (wrongPlate(page.user.car_number)) return void toast('请输入正确车牌号')
      const changes = { id: id.value ?? '', ...changesOf(page.user, fields.value, before), ...extra }
      const reply = await form.answer(options => ApiCatalogue.userspost(changes, options), done)
      if (reply) finished()
      return reply?.data.users_id
    },
  })
}

export type MemberForm = ReturnType<typeof useMemberForm>
