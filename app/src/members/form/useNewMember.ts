import { isLost, type ApiResponse, type Earlier, type Id } from '@velmora/contract/wire'
import { ApiCatalogue } from '@/api/catalogue'
import { newKey } from '@/api/http'
import { toast } from '@/platform/feedback'
import { useAsk } from '@/platform/screen'
import { wrongPlate } from './draft'
import type { MemberForm } from './useMemberForm'

type Added = ApiResponse<{ users_id: Id }>

const isRefused = ({ code }: Added) => code < 0 && !isLost(code)

/** Adds a member while his form is still being filled in, as soon as he has a number that is nobody else's: once, whatever replies are lost. */
export function useNewMember(member: MemberForm, added: (id: Id) => void) {
  const ask = useAsk()
  const { user } = member
  const key = newKey()
  const blank = member.snapshot()
  let running: Promise<Added> | undefined

  async function add(): Promise<Added> {
    const sent = member.snapshot()
    const reply = await ask(ApiCatalogue.userspost({ id: '', ...member.changes() }, { key }))
    running = undefined
    // An older post, whose reply was lost, has added him: whatever it said of him is said once more.
    const earlier = (reply.data as { earlier?: Earlier<{ users_id: Id }> } | null)?.earlier
    if (reply.code < 0 && !earlier) return reply
    const data = earlier?.data ?? reply.data
    member.saved(data.users_id, earlier ? blank : sent)
    added(data.users_id)
    return { code: 0, msg: '', data }
  }

  /** Whoever asks meanwhile joins the request that is under way. */
  const addOnce = () => (running ??= add())

  /** Only a refusal takes back the number. */
  function showFailure(reply: Added) {
    toast(reply.msg, 4000)
    if (isRefused(reply)) user.mobile = ''
    return false
  }

  return {
    /** The user has filled in his name or number, and goes on. */
    async fieldLeft() {
      await member.lookedUp()
      if (user.mobile.length !== 11 || member.id || running) return
      const reply = await addOnce()
      if (reply.code < 0) showFailure(reply)
    },
    /** Answers whether the service has him as he stands in the form. */
    async save(extra: object = {}): Promise<boolean> {
      if (wrongPlate(user.car_number)) return (toast('请输入正确车牌号'), false)
      if (user.password_open === 2 && !user.password) return (toast('请输入扣卡密码'), false)
      if (user.password_open === 2 && user.password.length !== 6) return (toast('扣卡密码应是六位'), false)
      if (!member.id) {
        const reply = await addOnce()
        if (reply.code < 0) return showFailure(reply)
      }
      const changes = { ...member.changes(), ...extra }
      if (!Object.keys(changes).length) return true
      const now = member.snapshot()
      const reply = await ask(ApiCatalogue.userspost({ id: member.id!, ...changes }))
      if (reply.code < 0) return showFailure(reply)
      member.saved(member.id!, now)
      return true
    },
  }
}
