// What the demo shop has written to its members.
import { MassSmsStatus } from '@velmora/contract/messaging/batches'
import { eq, isNotNull } from 'drizzle-orm'
import { users } from '../../members/schema'
import { addCredit } from '../../messaging/credit'
import { mail } from '../../messaging/mailings'
import { mailing, notice_template, outgoing, sms_signature, sms_template } from '../../messaging/schema'
import { atTime, daysAgo } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'

const papers = '/static/goods/lotus.svg'

export async function fillMessages(call: DemoCall, inside: DemoInside) {
  await call('/edit/profile', { sms_send1: 1 })
  await call('/return/visit/set', { day: 3, hour: '', minute: '', content: '上次的护理还满意吗？有任何问题欢迎随时联系我们。', status: 2 })
  await inside(async shop => {
    const { tx, store, now } = shop
    const day = (days: number) => atTime(shop, daysAgo(now(), days, 11 * 60))
    await addCredit(day(40), 1000, '购买短信套餐1000条')

    const company = {
      company_name: '杭州悦容美容有限公司',
      no: '91330100MA2XXXX00X',
      name: '林悦',
      id_number: '330100199001010000',
      mobile: '13800000001',
    }
    const pictures = { image: papers, id_card_front: papers, id_card_back: papers, id_card_hold: papers }
    const content = '亲爱的会员，春季护理项目已上新，欢迎到店体验。'
    await tx
      .insert(sms_signature)
      .values({ store_id: store, status: 2, ...company, ...pictures, content, signature: '悦容美容', created_at: day(38).now() })
    const template = {
      store_id: store,
      type: 2,
      name: '上新通知',
      content,
      remark: '新项目上线时通知会员',
      created_at: day(35).now(),
    } as const
    await tx.insert(sms_template).values([
      { ...template, status: 2, temp_code: 'SMS_1001' },
      { ...template, name: '抽奖活动', content: '恭喜您中奖，请点击链接领取。', remark: '活动通知', status: 3, reason: '不支持中奖类短信' },
    ])
    const sms = { kind: 'sms', signature: '悦容美容' } as const
    await mail(day(20), { ...sms, type: 1, users_ids: [], content }, '短信群发')
    const best = await tx.select({ id: users.id }).from(users).where(isNotNull(users.dissipate_date)).limit(12)
    const saturday = '本周六下午有护肤沙龙，为您预留了座位，期待您的到来。'
    await mail(day(6), { ...sms, type: 2, users_ids: best.map(({ id }) => id), content: saturday }, '短信群发')

    // Some follow the store's service account, and have been told of its holidays.
    for (const { id } of best)
      await tx
        .update(users)
        .set({ openid: `demo-${id}` })
        .where(eq(users.id, id))
    const holiday = { title: '放假通知', remark: '本店节日期间照常营业，营业时间调整为 10:00 至 18:00。' }
    await tx.insert(notice_template).values({ store_id: store, ...holiday, status: 1 })
    await mail(day(12), { kind: 'wechat', type: 1, users_ids: [], title: holiday.title, content: holiday.remark })
    await tx.update(outgoing).set({ done_at: now() })
    const refused = { content: '全城最低价，错过再等一年！', status: MassSmsStatus.refused, reason: '含有夸大用语' }
    await tx.insert(mailing).values({ ...sms, ...refused, store_id: store, type: 1, created_at: day(2).now() })
    const waiting = '春日焕肤季开始预约，会员享九折。'
    await mail(
      shop,
      { ...sms, type: 2, users_ids: best.map(({ id }) => id), content: waiting, status: MassSmsStatus.reviewing },
      '短信群发',
    )
  })
  await call('/store/tpl_msg/add', { title: '新店开业', remark: '滨江店已开业，欢迎到店体验。' })

  // Two have been asked back.
  const { list: asleep } = await call('/users', { is_sleep: 1, limit: 2 })
  const { list: coupons } = await call('/coupon', { limit: 1 })
  await call('/awaken/post', {
    users_ids: JSON.stringify(asleep.map(({ id }) => id)),
    coupon_ids: JSON.stringify(coupons.map(({ id, type }) => ({ type, coupon_id: id }))),
  })
}
