// The list of a store's members, mailed each night to the address that its administrator chose.
import { and, asc, eq, isNull, ne } from 'drizzle-orm'
import { levels, users } from '../members/schema'
import { gradeLasts } from '../members/standing'
import { read, singleRead, transact } from '../platform/database/database'
import { dateText } from '../platform/dates'
import { logError } from '../platform/log'
import type { Job } from '../platform/schedule'
import { store } from '../platform/schema'
import { readSetting, saveSetting } from '../platform/settings'
import type { Shop } from '../platform/shop'
import { leftOnCards } from '../reports/unspent'

const key = 'member_mail'
const lastMail = (shop: Pick<Shop, 'tx' | 'store'>) => readSetting(shop, key, { failed: false, /** On which day. */ sent: '' })

export const mailMembers: Job = {
  name: 'member lists',
  every: 'day',
  async run({ db, outside, now }) {
    const stores = await db
      .select({ id: store.id, nickname: store.nickname, email: store.email })
      .from(store)
      .where(and(ne(store.email, ''), isNull(store.deleted_at)))
    for (const { id, nickname, email } of stores) {
      const day = dateText(now())
      // Another service may have been cut off in the middle.
      if ((await lastMail({ tx: singleRead(db), store: id })).sent === day) continue
      const send = async () => {
        const content = await read(db, tx => memberSheet({ tx, store: id, now }))
        await outside.send({
          kind: 'mail',
          to: email,
          text: `${nickname} ${day} 会员信息`,
          attachment: { name: `会员信息-${day}.csv`, content },
        })
      }
      const failed = await send().then(
        () => false,
        error => {
          logError('member lists', error)
          return true
        },
      )
      const sent = failed ? '' : day
      await transact(db, tx => saveSetting({ tx, store: id }, key, { failed, sent })).catch(error =>
        logError(`member list of store ${id}`, error),
      )
    }
  },
}

/** Whether the last list did not reach its address. */
export const mailFailed = async (shop: Shop) => (await lastMail(shop)).failed

const heads = ['姓名', '手机号', '等级', '储值余额', '卡内剩余', '积分', '奖励金', '欠款', '累计消费', '最近消费', '加入日期']

/** As spreadsheet programs open it. */
async function memberSheet(shop: Pick<Shop, 'tx' | 'store' | 'now'>): Promise<Buffer> {
  const left = await leftOnCards(shop)
  const rows = await shop.tx
    .select({ member: users, level: levels.name })
    .from(users)
    .leftJoin(levels, and(eq(levels.id, users.level_id), gradeLasts(shop.now())))
    .where(and(eq(users.store_id, shop.store), isNull(users.deleted_at)))
    .orderBy(asc(users.id))
  const lines = rows.map(({ member, level }) => [
    text(member.name),
    text(member.mobile),
    text(level ?? ''),
    member.money,
    text(left.get(member.id)?.join('、') ?? ''),
    member.integral,
    member.money_reward,
    member.arrears,
    member.consume,
    dateText(member.dissipate_date),
    dateText(member.created_at),
  ])
  return Buffer.from(`\uFEFF${[heads, ...lines].map(line => line.join(',')).join('\r\n')}\r\n`)
}

/** A cell that is never taken for a formula. */
const text = (cell: string) => `"${cell.replace(/^(?=[=+\-@\t\r])/, "'").replaceAll('"', '""')}"`
