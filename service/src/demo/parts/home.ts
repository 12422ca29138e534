// What whoever runs the service has put into it: notices, pictures, the supply mall. And what members told the demo shop.
import { day } from '@velmora/contract/time'
import { desc, isNotNull } from 'drizzle-orm'
import type { DemoCall, DemoInside } from '..'
import { home_banner, invite, news, tutorial } from '../../home/schema'
import { supply_category, supply_goods } from '../../mall/schema'
import { suggestion, users } from '../../members/schema'
import { store } from '../../platform/schema'
import { saveSetting } from '../../platform/settings'
import type { Shop } from '../../platform/shop'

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
  [32, '商城上新：院线护肤耗材直供', '<p>面膜粉、一次性床单、毛巾等耗材现已上架，门店下单满 500 元包邮。</p>'],
  [60, '数据安全提醒', '<p>请定期修改登录密码，离职员工的操作员账号请及时停用。</p>'],
]

/** Name, what is said of it, price, picture. */
const supplies: Record<string, [string, string, string, string][]> = {
  院线护肤: [
    ['玻尿酸补水面膜粉 1kg', '袋装调和，可做 30 次', '128.00', 'mask-blue'],
    ['舒敏修护精华 100ml', '敏感肌适用，院线装', '168.00', 'dropper-green'],
    ['积雪草舒缓霜 500g', '大罐装，护理收尾用', '139.00', 'jar-rose'],
    ['薰衣草单方精油 50ml', '助眠放松，SPA 常备', '98.00', 'dropper-plum'],
    ['软膜专用调膜碗套装', '硅胶碗、刮刀、量杯', '25.80', 'bowl'],
    ['黄金胶原面膜 10 片', '开口装，门店专供', '158.00', 'mask-gold'],
  ],
  美发用品: [
    ['氨基酸洗发水 5L', '洗头床加量装', '118.00', 'pump-green'],
    ['负离子吹风机 2200W', '大风量，低噪音，两年保修', '399.00', 'dryer'],
    ['专业平剪 6 寸', '日本钢材，含皮套', '268.00', 'scissors'],
    ['防静电裁剪梳 12 把', '耐高温碳纤维', '59.00', 'comb'],
    ['染膏·自然棕 100ml', '遮盖白发，低氨配方', '32.00', 'tube-sand'],
  ],
  一次性耗材: [
    ['纯棉洗脸巾 100 抽 × 10', '加厚珍珠纹', '79.00', 'towel'],
    ['美容院毛巾 35×75 30 条', '吸水不掉毛，可烫印店名', '186.00', 'towel'],
    ['免洗消毒喷雾 500ml × 6', '器具台面都能用', '88.00', 'spray-green'],
    ['面部清洁海绵 200 片', '压缩装，遇水展开', '45.00', 'box-rose'],
  ],
  待客用品: [
    ['玫瑰花茶 独立茶包 50 袋', '到店第一杯', '68.00', 'tea-rose'],
    ['桂圆红枣茶 50 袋', '护理后暖身', '72.00', 'tea-gold'],
    ['会员礼盒 空盒 20 个', '烫金，含手提袋', '160.00', 'box-gold'],
    ['热石理疗石 18 颗', '天然玄武岩，配加热包', '328.00', 'stones'],
  ],
}

/** By the key of the screen that they explain. */
const films = {
  start: '快速认识首页',
  Membermanagement: '查找会员',
  Projectgoodsew_file: '添加项目和商品',
  EmployeeManagement: '添加员工',
  my: '完善门店资料',
  handleCardMember: '给新客户建档',
  MemberConsumption: '零散收银',
  PaymentManagement: '记录支出',
  SelectCard: '新建会员卡',
  BookingManagement: '管理预约',
  Chainmanagement: '设置门店',
  businessSettings: '管理多家门店',
  stock: '管好库存',
}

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
  await tx.insert(tutorial).values(
    Object.entries(films).map(([type, remarks], sort) => ({
      type,
      remarks,
      sort,
      url: `/tutorials/${type}.mp4`,
      thumbnail: `/tutorials/${type}.jpg`,
    })),
  )

  for (const [sort, [name, goods]] of Object.entries(supplies).entries()) {
    const [category] = await tx.insert(supply_category).values({ name, sort }).returning()
    await tx.insert(supply_goods).values(
      goods.map(([name, title, price, picture], index) => ({
        category_id: category!.id,
        code: `GY${sort + 1}${String(index + 1).padStart(3, '0')}`,
        name,
        title,
        price,
        image: `/static/goods/${picture}.svg`,
        sort: index,
      })),
    )
  }
  const [shown] = await tx.select().from(supply_goods).orderBy(desc(supply_goods.price)).limit(1)
  await tx.insert(home_banner).values([
    { image: '/static/service/banner-supplies.svg', type: 2, goods_id: shown!.id, sort: 1 },
    { image: '/static/service/banner-voice.svg', sort: 2 },
  ])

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
