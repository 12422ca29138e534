import { expect, test } from 'vitest'
import { testShop } from '../platform/testing'

test('points rules: kept by field, refused when they are no numbers or the right is missing', async () => {
  const shop = await testShop()
  const rules = async () => (await shop.call('/setting', { key: 'integral' })).setting
  expect(await rules()).toMatchObject({ is_open: 1, card_money: '' })
  await shop.call('/setting/post', { key: 'integral', card_money: '100', sell_money: '0.00', exchange_min: '500', expire_days: '' })
  await shop.call('/setting/post', { key: 'integral', is_open: 2 })
  expect(await rules()).toMatchObject({ is_open: 2, card_money: '100', sell_money: '', exchange_min: '500', expire_days: '' })
  for (const wrong of [{ card_money: '-1' }, { card_money: 'x' }, { expire_days: '1.5' }]) {
    expect(await shop.reply('/setting/post', { key: 'integral', ...wrong })).toMatchObject({ code: -1, msg: '请输入正确的数值' })
  }
  expect(await (await shop.operator('messageSetting')).reply('/setting/post', { key: 'integral', is_open: 1 })).toMatchObject({
    code: -1,
    msg: '您无此权限',
  })
})
