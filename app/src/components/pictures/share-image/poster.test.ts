import { expect, test } from 'vitest'
import { goodsPoster, referralPoster, type PosterKind, type PosterRecord } from './poster'

const store = { id: 7, name: '' }
const item: PosterRecord = {
  image: 'a.png',
  name: '面膜',
  price: '98.00',
  price_activity: '58.00',
  people_number: 3,
  price_min: '9.90',
  help_min: '1.00',
  help_max: '5.00',
  bargain_id: 1,
  bulk_id: 2,
  seckill_id: 3,
  goods_id: 4,
}

test.each([
  ['BargainGoods', { display: 2 }, 'type=11&id=1&storeId=7&uuid=', '最低可砍至：￥9.90|原价：￥98.00|最高一刀：￥5.00'],
  ['BargainGoods', { display: '1' }, 'type=11&id=1&storeId=7&uuid=', '最低可砍至：￥9.90|原价：￥98.00|最低一刀：￥1.00'],
  ['bulkGoods', {}, 'type=13&id=2&storeId=7&uuid=', '成团价：￥58.00 ￥98.00|3人团'],
  ['secondsKillGoods', {}, 'type=12&id=3&storeId=7&uuid=', '秒杀价：￥58.00 ￥98.00'],
  ['goodsShelves', { uuid: 'u1' }, 'type=9&id=4&storeId=7&uuid=u1', '￥98.00'],
] as [PosterKind, Partial<PosterRecord>, string, string][])('%s %o', (kind, fields, query, prices) => {
  const { code, goods } = goodsPoster(kind, { ...item, ...fields }, store, 'https://shop.example')
  expect(code).toBe(`https://shop.example/activity/activity_entrance?${query}`)
  expect(goods!.prices.map(line => line.map(run => run.text).join('')).join('|')).toBe(prices)
  expect(goods!.store).toBe('您的好友')
})

test('a referral carries the store', () => {
  expect(referralPoster('a.png', 7, 'https://web.example').code).toBe('https://web.example/store-share?storeId=7&is_export=0#/')
})
