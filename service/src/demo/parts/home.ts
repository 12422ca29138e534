// What whoever runs the service has put into it: notices, a banner, his number. And what members told the demo shop.
import { day } from '@velmora/contract/time'
import { desc, isNotNull } from 'drizzle-orm'
import { home_banner, invite, news } from '../../home/schema'
import { suggestion, users } from '../../members/schema'
import { store } from '../../platform/schema'
import { saveSetting } from '../../platform/settings'
import type { Shop } from '../../platform/shop'
import type { DemoCall, DemoInside } from '../calls'

/** How many days ago, what about, and the text. */
const notices: [number, string, string][] = [
  [
    1,
    '收款到账支持语音播报',
    '<p>客户扫码付款后，收银手机会立即播报到账金额。</p><p>请在手机系统设置中允许本应用发送通知，并把音量调到合适的大小。</p>',
  ],
  [
    6,
    '批量导入会员服务说明',
    '<p>从其他系统搬家？把会员表格发给专属客服，我们在一个工作日内帮您导入。</p><ol><li>打开“我的-批量导入会员信息”</li><li>复制客服微信号并添加好友</li><li>发送账号和表格</li></ol>',
  ],
  [15, '员工提成支持按岗位分别设置', '<p>同一个项目，美容师和前台可以有不同的提成。请在“系统设置-提成设置”中调整。</p>'],
  [32, '商城上新：院线护肤耗材直供', '<p>面膜粉、一次性床单、毛巾等耗材现已上架，多数商品包邮到店。</p>'],
  [60, '数据安全提醒', '<p>请定期修改登录密码，离职员工的操作员账号请及时停用。</p>'],
]

/** Days ago, the message, and what the shop noted once it was settled. */
const messages: [number, string, string?][] = [
  [0.1, '上次做完护理，周末想带朋友一起来，可以安排两张相邻的床吗？'],
  [2, '希望晚上能延长到十点，下班过来总是赶不上。'],
  [5, '休息区的空调有点冷。'],
  [12, '预约时间到了还等了二十分钟。', '已致歉并赠送肩颈舒缓一次，排班间隔改为 15 分钟'],
  [30, '停车券能不能在微信里领？', '已告知前台领取方式'],
]

const merchants = [
  { nickname: '清禾皮肤管理', mobile: '13705710066', bonus: '100.00', successful: true },
  { nickname: '木棉养发馆', mobile: '13605710088', bonus: '100.00', successful: true },
  { nickname: '一叶美甲', mobile: '15805710012', bonus: '0.00', successful: false },
]

export async function fillHome(call: DemoCall, inside: DemoInside) {
  await call('/edit/profile', {
    avatar: '/static/goods/lotus.svg',
    address: '杭州市滨江区江南大道 588 号 1 层',
    work_start: '09:30',
    work_end: '21:00',
  })
  await inside(fill)
}

async function fill({ tx, store: store_id, now }: Shop) {
  const ago = (days: number) => new Date(now().getTime() - days * day)
  await tx.insert(news).values(notices.map(([days, title, content]) => ({ title, content, created_at: ago(days) })))
  await saveSetting({ tx, store: 0 }, 'app', { contact_customer: '/static/service/contact.svg', tel: 'velmora-service' })

  const page = notices[0]![2]
  await tx.insert(home_banner).values({ image: '/static/service/banner-voice.svg', content: page, sort: 2 })

  await saveSetting({ tx, store: 0 }, 'invite', { price: '100.00' })
  for (const { nickname, mobile, bonus, successful } of merchants) {
    const [invited] = await tx
      .insert(store)
      .values({ nickname, mobile, industry_id: 2, created_at: ago(40) })
      .returning()
    await tx
      .insert(invite)
      .values({ store_id, invited_id: invited!.id, bonus, successful: successful ? ago(38) : null, created_at: ago(40) })
  }

  const members = await tx
    .select({ id: users.id })
    .from(users)
    .where(isNotNull(users.dissipate_date))
    .orderBy(desc(users.dissipate_date))
    .limit(messages.length)
  const told = members.map(({ id: users_id }, index) => {
    const [days, content, remark = ''] = messages[index]!
    return { store_id, users_id, content, remark, status: remark ? 2 : 1, created_at: ago(days) }
  })
  if (told.length) await tx.insert(suggestion).values(told.reverse())
}
