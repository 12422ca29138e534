import { jsonText } from '@velmora/contract/wire'
import { expect, test } from 'vitest'
import { testShop } from '../platform/testing'

test('customers choose among items one by one, or among all of a kind; what is not sold any more is gone', async () => {
  const shop = await testShop()
  const config = () => shop.call('/merchant/getConfig')
  const save = (fields: object) =>
    shop.reply('/merchant/setConfig', { type: 2, product_id: '', product_name: '', select_type: 1, filters: jsonText({}), ...fields })
  expect(await config()).toMatchObject({ type: 1, product_id: '', select_type: 1, filters: '{}' })
  expect((await config()).qrcode).toMatch(/^data:image\/svg/)

  for (const name of ['香皂', '毛巾']) await shop.call('/product/post', { type: 1, name, price: '10' })
  const [towel, soap] = (await shop.call('/product')).list
  expect((await save({})).msg).toBe('请选择商品')
  await save({ product_id: `${soap!.id},${towel!.id}` })
  await shop.call('/product/del', { uuid: towel!.uuid })
  expect(await config()).toMatchObject({ type: 2, product_id: String(soap!.id), product_name: '已选择1个商品' })

  await save({ select_type: 2, filters: jsonText({ type: 1, class_id: '' }) })
  expect(await config()).toMatchObject({ select_type: 2, filters: '{"type":1}' })
  await save({ product_id: String(soap!.id), filters: jsonText({ type: 1 }) })
  expect(await config()).toMatchObject({ select_type: 1, filters: '{}' })
})
