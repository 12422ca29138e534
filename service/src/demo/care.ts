// How the demo shop looks after its members: what it noted, and what it was reminded of.
import { desc, isNotNull, lte } from 'drizzle-orm'
import { users, users_warning } from '../members/schema'
import { saveTrack } from '../members/tracks'
import { handleWarning, raiseAll } from '../members/warnings'
import type { DemoCall, DemoInside } from '.'
import { at, daysAgo } from './calendar'

const notes = ['电话回访，反馈补水效果好，约下周再来', '微信发送了护理后的注意事项', '咨询年卡，已报价，等月底活动', '朋友介绍了两位新客', '换季脱皮，建议改做舒敏护理']
const answers = ['已电话回访，效果满意', '已微信祝福并送上到店礼', '约了本周六下午', '暂时不方便，下月再联系']

export async function fillCare(_call: DemoCall, inside: DemoInside) {
  await inside(async shop => {
    const { tx, now } = shop
    const members = await tx.select({ id: users.id }).from(users).where(isNotNull(users.dissipate_date)).orderBy(desc(users.dissipate_date)).limit(notes.length * 3)
    for (const [i, content] of notes.entries()) await saveTrack(at(shop, daysAgo(now(), 1 + i * 3, 670 + i * 97)), { users_id: members[i * 3]!.id, content })

    // What came up a week ago has been done.
    const then = at(shop, daysAgo(now(), 7, 640))
    await raiseAll(tx, then.now())
    const due = await tx.select({ id: users_warning.id }).from(users_warning).where(lte(users_warning.warning_time, then.now())).orderBy(users_warning.id)
    for (const [i, { id }] of due.entries()) await handleWarning(then, { id, remark: answers[i % answers.length] })
    await raiseAll(tx, now())
  })
}
