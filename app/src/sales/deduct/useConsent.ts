import type { MemberRecord } from '@velmora/contract/members/profile'
import type { Id, RefusalReason } from '@velmora/contract/wire'
import { reactive, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { ApiCatalogue } from '@/api/catalogue'
import { toast } from '@/platform/feedback'
import { useAsk, type Reply } from '@/platform/screen'

type Member = Pick<MemberRecord, 'password_open' | 'is_autograph'>

/** What a member gives before his cards pay: his password, and his name under the bill. Goes with `MemberConsent`. */
export function useConsent(users_id: MaybeRefOrGetter<Id>, member: () => Partial<Member>) {
  const ask = useAsk()
  /** It was right; or it is wanted although this screen does not know of it yet. */
  let passed = false
  let wanted = false
  let answer = (_given: boolean) => {}

  const consent = reactive({
    asksPassword: false,
    checking: false,
    /** Whether he signs, and whether he is about to. */
    signs: () => member().is_autograph === 2,
    signing: false,
    autograph: '',

    /** For `useCollect`. Once he has signed, whoever takes the phone back begins again. */
    async given(): Promise<boolean> {
      if ((wanted || member().password_open === 2) && !passed) {
        consent.asksPassword = true
        if (!(await new Promise<boolean>(resolve => (answer = resolve)))) return false
      }
      consent.signing = consent.signs() && !consent.autograph
      return !consent.signing
    },
    async check(password: string) {
      consent.checking = true
      const { code, msg } = await ask.patiently(() => ApiCatalogue.userscheckpassword({ users_id: toValue(users_id), password }))
      consent.checking = false
      passed = code >= 0
      if (passed) consent.close()
      else toast(msg)
    },
    close() {
      consent.asksPassword = false
      answer(passed)
    },
    /** The service may want the password once more: it was set meanwhile, or has paid another bill. */
    async checkReply<T>(post: Promise<Reply<T>>): Promise<Reply<T>> {
      const reply = await post
      const { reason } = ((reply && reply.data.data) ?? {}) as { reason?: RefusalReason }
      if (reason === 'password') [passed, wanted] = [false, true]
      return reply
    },
  })
  // Another member has given nothing yet.
  watch(
    () => toValue(users_id),
    () => {
      passed = wanted = false
      consent.autograph = ''
    },
  )
  return consent
}

export type Consent = ReturnType<typeof useConsent>
