// Rows that every database has and that all stores use.
import { CardKind, ProductKind } from '@velmora/contract/codes'
import { timeLine } from '@velmora/contract/rooms/orders'
import type { NodePgDatabase } from 'drizzle-orm/node-postgres'
import { card_types } from './cards/schema'
import { news, tutorial } from './home/schema'
import { product } from './items/schema'

/** Counts are held on one card of this type, whatever was sold. */
export const countCard = 1
/** A member who got stored value holds one card of this type. */
export const valueCard = 2

/** The films of `scripts/tutorials.mjs`, by the key of the screen that they explain. New ones come last: their places are their ids. */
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
  Marketingfission: '留住老客，带来新客',
  MicroMall: '开好微商城',
}

/** The first notice of every shop, below all others. */
const firstSteps = {
  id: 1,
  title: '新店第一天：从添加商品到查看收入',
  content: `<ol>
<li>在“项目商品”添加商品或服务，可以拍照。</li>
<li>在“零散收银”点选商品收款；只收一笔钱，用“快速收银”。</li>
<li>晚上对账：“统计”里有当天收入和各种收款方式。开错的单，在“收入明细”点开它，点“退单”。</li>
<li>员工要用自己的手机收银，在“系统设置-系统操作员”给他开账号。</li>
<li>要接受预约，先在“预约管理”设好预约项目、预约员工和预约设置。</li>
</ol>`,
  created_at: new Date(0),
}

export async function builtIn(db: NodePgDatabase) {
  await db
    .insert(card_types)
    .values([
      { id: countCard, store_id: 0, type: CardKind.count, name: '次卡' },
      { id: valueCard, store_id: 0, type: CardKind.value, name: '储值卡' },
    ])
    .onConflictDoNothing()
  await db
    .insert(product)
    .values({ id: timeLine, store_id: 0, uuid: 'time', type: ProductKind.service, name: '计时费' })
    .onConflictDoNothing()
  await db.insert(news).values(firstSteps).onConflictDoNothing()
  await db
    .insert(tutorial)
    .values(
      Object.entries(films).map(([type, remarks], place) => ({
        id: place + 1,
        type,
        remarks,
        sort: place,
        url: `/tutorials/${type}.mp4`,
        thumbnail: `/tutorials/${type}.jpg`,
      })),
    )
    .onConflictDoNothing()
}
