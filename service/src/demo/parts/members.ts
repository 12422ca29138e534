// Who comes to the demo shop. What they had before the shop kept its books here is their opening balance.
import { day } from '@velmora/contract/time'
import type { Id } from '@velmora/contract/wire'
import { eq, inArray, sql } from 'drizzle-orm'
import { countCard } from '../../built-in'
import { product } from '../../items/schema'
import { moveMember, sharedCard, type Movement } from '../../members/ledger'
import { saveMember } from '../../members/profile/save'
import { levels, users } from '../../members/schema'
import { dateText } from '../../platform/dates'
import { atTime, daysAgo, demoDays, firstDay } from '../calendar'
import type { DemoCall, DemoInside } from '../calls'
import { dice } from '../dice'

const surnames =
  '王王王李李李张张张刘刘陈陈杨杨赵黄周吴徐孙胡朱高林何郭马罗梁宋郑谢韩唐冯于董萧程曹袁邓许傅沈曾彭吕苏卢蒋蔡贾丁魏薛叶阎余潘杜戴夏钟汪田任姜范方石姚谭廖邹熊金陆郝孔白崔康毛邱秦江史顾侯邵孟龙万段雷钱汤尹黎易常武乔贺赖龚文'
const women =
  '芳 娜 敏 静 丽 艳 娟 霞 秀英 玉兰 桂英 雪梅 思雨 欣怡 梓涵 雨桐 诗涵 佳怡 雅琴 晓燕 海燕 丽娜 美玲 婷婷 晓雯 雯 洁 倩 颖 琳 慧 莹 雪 梦瑶 若曦 语嫣 心怡 可欣 嘉欣 依诺 子涵 文静 淑华 红梅 春燕 小红 佩珊 曼丽 佳慧 书瑶 亦菲 晓彤 紫薇 安琪 怡然 清雅'.split(
    ' ',
  )
const men = '伟 强 磊 军 洋 勇 杰 涛 明 超 刚 平 辉 鹏 浩然 子轩 建国 志强 文博 俊杰 宇航 一鸣 天佑 嘉豪'.split(' ')
const prefixes = ['134', '135', '136', '137', '138', '139', '150', '151', '157', '158', '159', '182', '187', '188', '177', '189']

const remarks = [
  '敏感肌，避开含酒精的产品',
  '喜欢靠窗的位置，到店先泡玫瑰花茶',
  '肩颈不适，力度偏重',
  '怕冷，提前开好空调',
  '只约苏晴老师',
  '对芒果过敏',
  '周末带孩子来，需要留休息区',
  '孕期，暂停精油项目',
  '备婚，九月前完成全套护理',
  '不喜欢推销，少说多做',
]

/** What members had paid for before, and may still use. */
const counts = ['肩颈舒缓', '基础清洁补水', '洗剪吹', '足部养生按摩']

/** Those who were members before the books begin, and those who joined since. */
const before = 220
const since = 75

export async function fillMembers(call: DemoCall, inside: DemoInside) {
  const skin = await call('/users/field/post/one', { id: '', name: '肤质' })

  await inside(async shop => {
    const { tx, now } = shop
    const grades = await tx.select().from(levels).where(eq(levels.store_id, shop.store)).orderBy(levels.money)
    const items = await tx.select({ id: product.id, price: product.price }).from(product).where(inArray(product.name, counts))
    const people = everybody(now(), skin.id)
    // Newer members have higher ids: all take the same steps side by side.
    const ids = (await Promise.all(people.map(({ known }) => saveMember(shop, known)))).map(({ users_id }) => users_id)
    const joined = sql.join(
      people.map((person, i) => sql`(${ids[i]!}::bigint, ${person.joined.toISOString()}::timestamptz)`),
      sql`, `,
    )
    await tx.execute(sql`update ${users} set created_at = joined from (values ${joined}) as made(id, joined) where users.id = made.id`)

    await Promise.all(
      people.map(async ({ consume, money, reward, counts, owes, seen, brought }, i) => {
        const users_id = ids[i]!
        const then = atTime(shop, seen)
        const open = (movement: Pick<Movement, 'field' | 'value' | 'paid' | 'card' | 'item'>) =>
          movement.value && moveMember(then, { ...movement, users_id, type_name: '期初余额' })
        const grade = grades.findLast(grade => consume >= Number(grade.money))
        if (grade || brought !== undefined)
          await saveMember(shop, { id: users_id, level_id: grade?.id, parent_id: brought === undefined ? undefined : ids[brought] })
        if (!consume) return
        await open({ field: 'consume', value: consume })
        await open({ field: 'integral', value: Math.floor(consume / 10) })
        await open({ field: 'money', value: money, paid: String(money) })
        await open({ field: 'money_reward', value: reward })
        await open({ field: 'arrears', value: owes })
        const item = items[i % items.length]!
        if (counts)
          await open({
            field: 'number',
            value: counts,
            card: await sharedCard(then, users_id, countCard),
            item: item.id,
            paid: String(counts * Number(item.price) * 0.8),
          })
      }),
    )
  })
}

function everybody(now: Date, skin: Id) {
  const { chance, upTo, oneOf } = dice(20_260)
  const begin = firstDay(now).getTime()
  const people = Array.from({ length: before + since }, (_, i) => {
    const joined = daysAgo(now, i < before ? demoDays + upTo(500) : upTo(demoDays), 580 + upTo(600))
    const woman = chance(0.86)
    const loyal = chance(0.3)
    const consume = i >= before || chance(0.12) ? 0 : loyal ? 2000 + upTo(240) * 100 : 60 + upTo(90) * 20
    // Most came until the end, some have not been seen for long.
    const away = ((begin - joined.getTime()) / day) * (upTo(1000) / 1000) ** 3
    const last = daysAgo(now, demoDays + 1 + Math.floor(away), 600 + upTo(600))
    // Somebody always has his birthday within days.
    const soon = i % 60 === 7
    const birthday = soon ? daysAgo(now, -upTo(4)) : new Date(2000, upTo(12), 1 + upTo(28))
    const known = {
      name: oneOf(surnames) + oneOf(woman ? women : men),
      mobile: `${oneOf(prefixes)}${String(10_000_000 + upTo(89_999_999))}`,
      gender: woman ? '2' : '1',
      birthday: soon || chance(0.75) ? `${1965 + upTo(40)}${dateText(birthday).slice(4)}` : '',
      birthday_type: !soon && chance(0.15) ? (1 as const) : (0 as const),
      remark: chance(0.2) ? oneOf(remarks) : '',
      field: chance(0.4) ? [{ id: skin, value: oneOf(['干性', '油性', '混合性', '敏感性']) }] : undefined,
    }
    return {
      known,
      joined,
      seen: last > joined ? last : joined,
      consume,
      money: loyal && chance(0.6) ? 100 + upTo(40) * 50 : 0,
      reward: chance(0.08) ? 10 + upTo(9) * 10 : 0,
      counts: chance(0.25) ? 1 + upTo(8) : 0,
      owes: chance(0.03) ? 50 + upTo(10) * 20 : 0,
    }
  })
  return people
    .filter(({ joined }) => joined <= now)
    .sort((a, b) => a.joined.getTime() - b.joined.getTime())
    .map(({ known, ...person }, i) => ({
      ...person,
      known: { ...known, card_number: chance(0.35) ? `88${1000 + i}` : '' },
      brought: i && chance(0.18) ? upTo(i) : undefined,
    }))
}
