// How the demo shop looks after its members: what it noted and keeps for them, and what it was reminded of.
import { desc, inArray, isNotNull, lte } from 'drizzle-orm'
import { product } from '../../items/schema'
import { bookDeposit } from '../../members/care/deposits'
import { saveFollowUp } from '../../members/care/follow-ups'
import { handleWarning, raiseAll } from '../../members/care/reminders'
import { users, users_warning } from '../../members/schema'
import { atTime, daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'

const notes = [
  '电话回访，反馈补水效果好，约下周再来',
  '微信发送了护理后的注意事项',
  '咨询年卡，已报价，等月底活动',
  '朋友介绍了两位新客',
  '换季脱皮，建议改做舒敏护理',
]
/** What members bought and left in the shop for their next visits. */
const deposits = ['玻尿酸补水面膜', '舒缓修护面膜', '头皮舒缓精华', '多肽眼霜']
/** By what the reminder was about: a return visit, the next service, a birthday. */
const answers: Record<number, string[]> = {
  1: ['已电话回访，效果满意', '微信回访，皮肤状态稳定', '没接电话，已留言'],
  2: ['约了本周六下午', '暂时不方便，下月再联系', '已预约，指定原来的老师'],
  3: ['已微信祝福，送到店护手一次'],
}

export async function fillCare(_call: DemoCall, inside: DemoInside) {
  await inside(async shop => {
    const { tx, now } = shop
    const members = await tx
      .select({ id: users.id })
      .from(users)
      .where(isNotNull(users.dissipate_date))
      .orderBy(desc(users.dissipate_date))
      .limit(notes.length * 3)
    for (const [i, content] of notes.entries())
      await saveFollowUp(atTime(shop, daysAgo(now(), 1 + i * 3, 670 + i * 97)), { users_id: members[i * 3]!.id, content })

    const kept = await tx.select({ id: product.id }).from(product).where(inArray(product.name, deposits)).orderBy(product.id)
    for (const [i, { id }] of kept.entries()) {
      await bookDeposit(atTime(shop, daysAgo(now(), 5 + i * 6, 1000 + i * 31)), {
        user_id: members[i * 2 + 1]!.id,
        type: 1,
        products: [{ id, number: String(2 + i) }],
        remark: '护理时用，存在店里',
      })
    }

    // What came up a week ago has been done.
    const then = atTime(shop, daysAgo(now(), 7, 640))
    await raiseAll(tx, shop.store, then.now())
    const due = await tx
      .select({ id: users_warning.id, type: users_warning.type })
      .from(users_warning)
      .where(lte(users_warning.warning_time, then.now()))
      .orderBy(users_warning.id)
    for (const [i, { id, type }] of due.entries()) await handleWarning(then, { id, remark: answers[type]![i % answers[type]!.length] })
    await raiseAll(tx, shop.store, now())
  })
}
