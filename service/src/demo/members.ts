// Who comes to the demo shop. What they had before the shop kept its books here is their opening balance.
import type { Id } from '@velmora/contract/wire'
import { eq } from 'drizzle-orm'
import { moveMember, type Movement } from '../members/ledger'
import { saveMember } from '../members/save'
import { levels, users } from '../members/schema'
import type { DemoCall, DemoInside } from '.'
import { dice } from './dice'

const surnames = '王王王李李李张张张刘刘陈陈杨杨赵黄周吴徐孙胡朱高林何郭马罗梁宋郑谢韩唐冯于董萧程曹袁邓许傅沈曾彭吕苏卢蒋蔡贾丁魏薛叶阎余潘杜戴夏钟汪田任姜范方石姚谭廖邹熊金陆郝孔白崔康毛邱秦江史顾侯邵孟龙万段雷钱汤尹黎易常武乔贺赖龚文'
const women = '芳 娜 敏 静 丽 艳 娟 霞 秀英 玉兰 桂英 雪梅 思雨 欣怡 梓涵 雨桐 诗涵 佳怡 雅琴 晓燕 海燕 丽娜 美玲 婷婷 晓雯 雯 洁 倩 颖 琳 慧 莹 雪 梦瑶 若曦 语嫣 心怡 可欣 嘉欣 依诺 子涵 文静 淑华 红梅 春燕 小红 佩珊 曼丽 佳慧 书瑶 亦菲 晓彤 紫薇 安琪 怡然 清雅'.split(' ')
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
const notes = ['电话回访，反馈补水效果好，约下周再来', '微信发送了护理后的注意事项', '咨询年卡，已报价，等月底活动', '朋友介绍了两位新客', '换季脱皮，建议改做舒敏护理']

const grades = [
  { name: '银卡会员', goods_radio: 98, service_radio: 95, zd_radio: 98, money: '2000' },
  { name: '金卡会员', goods_radio: 95, service_radio: 90, zd_radio: 95, money: '8000' },
  { name: '钻石会员', goods_radio: 90, service_radio: 85, zd_radio: 90, money: '20000' },
]

const day = 86_400_000

export async function fillMembers(call: DemoCall, inside: DemoInside) {
  const skin = await call<{ id: Id }>('/users/field/post/one', { id: '', name: '肤质' })
  const { chance, upTo, one } = dice(20_260)

  const ids = await inside(async shop => {
    const now = shop.now().getTime()
    const made = await shop.tx.insert(levels).values(grades.map(grade => ({ ...grade, store_id: shop.store, self_advance: 1 }))).returning()
    const ids: Id[] = []
    for (let i = 0; i < 240; i++) {
      const woman = chance(0.86)
      const loyal = chance(0.3)
      const consume = chance(0.12) ? 0 : loyal ? 2000 + upTo(240) * 100 : 60 + upTo(90) * 20
      const grade = made.findLast(({ money }) => consume >= Number(money))
      const joined = now - (250 - i) * 1.65 * day - upTo(day)
      const { users_id } = await saveMember(shop, {
        name: one(surnames) + one(woman ? women : men),
        mobile: `${one(prefixes)}${String(10_000_000 + upTo(89_999_999))}`,
        gender: woman ? '2' : '1',
        birthday: chance(0.75) ? `${1965 + upTo(40)}-${String(1 + upTo(12)).padStart(2, '0')}-${String(1 + upTo(28)).padStart(2, '0')}` : '',
        birthday_type: chance(0.15) ? 1 : 0,
        card_number: chance(0.35) ? `88${String(1000 + i)}` : '',
        remark: chance(0.2) ? one(remarks) : '',
        level_id: grade?.id,
        parent_id: ids.length && chance(0.18) ? one(ids) : null,
        field: chance(0.4) ? [{ id: skin.id, value: one(['干性', '油性', '混合性', '敏感性']) }] : undefined,
      })
      ids.push(users_id)

      const seen = joined + Math.sqrt((upTo(1000) + 1) / 1000) * (now - joined)
      await shop.tx
        .update(users)
        .set({ created_at: new Date(joined), ...(consume && { dissipate_date: new Date(seen) }) })
        .where(eq(users.id, users_id))
      const opening: Pick<Movement, 'field' | 'value' | 'paid'>[] = [
        { field: 'consume', value: consume },
        { field: 'integral', value: Math.floor(consume / 10) },
        ...(loyal && chance(0.6) ? [{ field: 'money' as const, value: 100 + upTo(40) * 50, paid: '1000' }] : []),
        ...(chance(0.05) ? [{ field: 'money_reward' as const, value: 10 + upTo(9) * 10 }] : []),
        ...(chance(0.03) ? [{ field: 'arrears' as const, value: 50 + upTo(10) * 20 }] : []),
      ]
      for (const movement of opening) {
        if (movement.value) await moveMember(shop, { ...movement, users_id, type_name: '期初余额', created_at: new Date(joined) })
      }
    }
    return ids
  })

  for (const content of notes) await call('/users/track/post', { users_id: ids.at(-1 - notes.indexOf(content) * 3), id: '', content, images: '' })
}
