import { businessPictures, noEnd, personPictures } from '@velmora/contract/finance/merchant-account'
import { expect, test } from 'vitest'
import { drawRiddle } from '../account/riddle'
import { testShop, type TestUser } from '../platform/testing'
import { removeCertificates } from './certificates'
import { outsiders } from './testing'

const shop = await testShop()
const decide = outsiders(shop)

async function upload(picMode: string, who: TestUser = shop, content: Buffer | string = drawRiddle('ACDE')) {
  const form = new FormData()
  form.append('fileName', new Blob([content]), 'paper')
  form.append('picMode', picMode)
  const request = new Request('http://shop', { method: 'POST', body: form })
  const reply = await shop.http.inject({
    method: 'POST',
    url: '/api/mch/uploadImage',
    payload: Buffer.from(await request.arrayBuffer()),
    headers: { 'content-type': request.headers.get('content-type')!, apitoken: who.token, storeid: String(who.store) },
  })
  return reply.json<{ code: number; msg: string; data: { fileId: number; oss: string } }>()
}
const look = async (address: string) => (await shop.http.inject({ url: address })).statusCode

const person = {
  merMode: 2,
  merName: '商户_王芳',
  businName: '芳芳美甲',
  merType: '7230',
  merArea: '330102',
  merAddr: '上城区解放路100号一楼',
  businBegtime: '00:00',
  businEndtime: '23:59',
  legalCode: '33010219900101123X',
  legalValidity: JSON.stringify(['2020.01.01', noEnd]),
  businScope: '美甲服务',
  capital: '-',
  merLegal: '王芳',
  legalPhone: '13912345678',
  bankName: '中国工商银行杭州上城区支行',
  bankCode: '102330102001',
  account: '6222021202012345678',
  accName: '王芳',
}
const business = {
  ...person,
  merMode: 1,
  merName: '杭州芳芳美甲店',
  merLic: '92330102MA2ABCDE1X',
  employeeNum: 1,
  accType: '00',
  accPhone: '13912345678',
  licValidity: JSON.stringify(['2020.01.01', noEnd]),
  licAddr: '杭州市上城区解放路100号',
  licArea: JSON.stringify(['330000', '330100', '330102']),
}
const apply = async (form: object) => (await shop.reply('/mch/create', form)).msg
const state = async () => (await shop.call('/mch/checkResult')).auditStatus

test('papers are pictures that only their store sees, for an hour', async () => {
  shop.setTime('2027-01-10T10:00:00')
  const { data } = await upload('01')
  expect(await look(data.oss)).toBe(200)
  expect(await look(data.oss.replace(/until=\d+/, 'until=99999999999999'))).toBe(404)
  expect(await look(data.oss.replace(/\?.*/, ''))).toBe(404)
  shop.setTime('2027-01-10T11:00:01')
  expect(await look(data.oss)).toBe(404)

  expect((await upload('01', shop, '<svg onload="alert(1)">')).msg).toBe('只能上传图片')
  expect((await upload('01', await shop.operator('account'))).msg).toBe('您无此权限')
  const stranger = await shop.stranger()
  expect((await stranger.reply('/mch/deleteImage', { id: data.fileId })).msg).toBe('数据不存在')
  // Nobody applied with it: a day later it is gone.
  shop.setTime('2027-01-11T10:00:01')
  await removeCertificates.run(shop.service)
  expect((await shop.reply('/mch/deleteImage', { id: data.fileId })).msg).toBe('数据不存在')
})

test('an application is complete, is decided on once, and can be sent again after a refusal', async () => {
  expect(await shop.call('/mch/info')).toBeNull()
  for (const [wrong, msg] of [
    [{ merArea: '' }, '请选择所在区域'],
    [{ bankCode: '' }, '请输入开户行行号'],
    [{ legalValidity: JSON.stringify(['', noEnd]) }, '请选择负责人证件有效期'],
    [{ legalValidity: JSON.stringify(['2030.01.01', '2020.01.01']) }, '请选择负责人证件有效期'],
    [{ legalCode: '123' }, '证件号格式不正确'],
    [{}, '请上传身份证人像面'],
  ] as const)
    expect(await apply({ ...person, ...wrong })).toBe(msg)

  for (const { picMode } of personPictures) await upload(picMode)
  const pages = [(await upload('11')).data.fileId, (await upload('11')).data.fileId]
  expect((await Promise.all([apply(person), apply(person)])).toSorted()).toEqual(['', '资料正在审核中，不能修改'])
  const { pre_content, images } = (await shop.call('/mch/info'))!
  expect(pre_content).toEqual(person)
  expect(images.filter(({ picMode }) => picMode === '11').map(({ fileId }) => fileId)).toEqual([pages[0]! - 1, ...pages])
  expect(await state()).toBe(3)
  expect((await shop.reply('/mch/deleteImage', { id: pages[0]! })).msg).toBe('资料正在审核中，不能修改')

  await decide('支付开户', 'refused', '照片模糊')
  expect(await shop.call('/mch/checkResult')).toMatchObject({ retCode: '0000', auditStatus: 'X', auditMsg: '照片模糊' })
  await shop.call('/mch/deleteImage', { id: pages[0]! })
  expect(await apply(person)).toBe('')
  expect((await shop.call('/mch/info'))!.images).toHaveLength(personPictures.length + 1)
  await decide('支付开户', 'refused', '换执照')

  // A person's pictures are no papers of a business, though they bear the same codes.
  expect(await apply(business)).toBe('请上传身份证人像面')
  for (const { picMode } of businessPictures('00', false)) await upload(picMode)
  expect(await apply({ ...business, accPhone: '' })).toBe('手机号格式不正确')
  expect(await apply(business)).toBe('')
  expect((await shop.call('/mch/info'))!.images.map(({ picMode }) => picMode)).toEqual(['01', '02', '05', '06', '07', '08', '09', '14'])
})

test('the contract is signed by its link, and then the account opens', async () => {
  await decide('支付开户', 'unsigned')
  expect(await state()).toBe(5)
  const { contractUrl } = await shop.call('/mch/toContract')
  expect((await shop.http.inject({ url: contractUrl })).body).toContain('同意并签署')
  await shop.http.inject({ method: 'POST', url: contractUrl })
  expect(await state()).toBe(3)
  await decide('支付开户', 'approved')
  const review = await shop.call('/mch/checkResult')
  expect(review.auditStatus).toBe(0)
  expect(JSON.parse(review.sysInfo!)).toMatchObject([{ username: '收银台' }])
  expect(await apply(business)).toBe('支付账户已开通，不能修改资料')
})

test('trades, regions and branches are the provider’s', async () => {
  expect((await shop.call('/mch/mcc'))[0]!.children.length).toBeGreaterThan(1)
  const province = (await shop.call('/mch/area')).find(({ yl_name }) => yl_name === '浙江省')!
  expect(province.children[0]!.children[0]).toMatchObject({ yl_pr_name: '浙江省杭州市', yl_name: '上城区' })
  expect((await shop.call('/mch/bankNumber', { name: '工商银行 杭州上城' }))[0]!.zfxt_hh).toMatch(/^\d{12}$/)
})
