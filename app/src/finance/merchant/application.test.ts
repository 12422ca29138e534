import { MerchantKind, personPictures, furtherPages, noEnd } from '@velmora/contract/finance/merchant-account'
import { expect, test } from 'vitest'
import { bodyOf, echoOldSubmitForm, echoPictures, fieldsOf, isComplete, newForm } from './application'
import { imageCompress, largestPicture } from './imageCompress'
import { findNamesByCode, placeName, searchMCC, tradeTree } from './trees'

const { enterprise, business, person } = MerchantKind

const filled = () => {
  const form = newForm()
  const texts = {
    merLic: '92330102MA2',
    merName: '芳芳美甲店',
    businName: '芳芳美甲',
    merType: '7230',
    merAddr: '解放路100号一楼',
    merLegal: '王芳',
  }
  const numbers = { legalPhone: '13912345678', legalCode: '33010219900101123X', capital: '10', account: '6222', accPhone: '13800000000' }
  const rest = { businScope: '美甲', licAddr: '解放路100号一楼', bankName: '工商银行', bankCode: '102' }
  const areas = { merArea: ['33', '3301', '330102'], licArea: ['33', '3301', '330102'] }
  const always = { start: '2020-01-31', end: '', isLongTerm: true }
  return Object.assign(form, texts, numbers, rest, areas, {
    legalValidity: always,
    licValidity: { ...always, end: '2030-01-31', isLongTerm: false },
  })
}

test('a business sends all its fields, each in the form that the service keeps', () => {
  const body = bodyOf(business, filled())
  expect(body).toMatchObject({
    merMode: 1,
    merArea: '330102',
    accName: '王芳',
    accPhone: '13800000000',
    employeeNum: 1,
    businEndtime: '23:59',
  })
  expect(body.legalValidity).toBe(`["2020.01.31","${noEnd}"]`)
  expect(body.licValidity).toBe('["2020.01.31","2030.01.31"]')
  expect(body.licArea).toBe('["33","3301","330102"]')
  expect(bodyOf(enterprise, { ...filled(), accType: '10' })).toMatchObject({ accName: '芳芳美甲店', accPhone: null })
})

test('a person sends neither licence nor company', () => {
  const body = bodyOf(person, filled())
  expect(body).toMatchObject({ merMode: 2, merName: '商户_王芳', accName: '王芳', capital: '-' })
  for (const field of ['accType', 'accPhone', 'merLic', 'licArea', 'employeeNum']) expect(body).not.toHaveProperty(field)
})

test('a stored application comes back as it was, but for the branch', () => {
  const sent = filled()
  const form = newForm()
  echoOldSubmitForm(form, bodyOf(business, sent))
  expect(form).toEqual({ ...sent, merArea: ['330102'], bankCode: '' })

  const slots = [...personPictures, ...furtherPages].map(kind => ({ ...kind, picImageUrl: '', fileId: '' as const }))
  echoPictures(
    slots,
    [11, 12, 1].map(fileId => ({ picMode: fileId > 10 ? '11' : '01', image: `/${fileId}`, fileId })),
  )
  expect(slots.flatMap(({ picName, fileId }) => (fileId ? [[picName, fileId]] : []))).toEqual([
    ['身份证人像面', 1],
    ['租赁协议-1', 11],
    ['租赁协议-2', 12],
  ])
})

test('what is asked follows the kind of merchant and who is paid', () => {
  const labels = (...of: Parameters<typeof fieldsOf>) => fieldsOf(...of).map(({ label }) => label)
  expect(labels(enterprise, '10')).toEqual(expect.arrayContaining(['公司规模', '对公账号', '公司名称']))
  expect(labels(business, '00')).toEqual(expect.arrayContaining(['结算卡号', '开户人手机']))
  expect(labels(business, '00')).not.toContain('公司规模')
  expect(labels(person, '00')).not.toContain('营业执照名称')
  expect(isComplete({ start: '2020-01-31', end: '', isLongTerm: false })).toBe(false)
  expect(isComplete({ start: '2020-01-31', end: '2019-01-31', isLongTerm: false })).toBe(false)
})

test('a trade is named with what it belongs to, and found on the second level', () => {
  const leaf = (mcc_id: string, mcc_name: string) => ({ mcc_id, mcc_name, children: [] })
  const trades = tradeTree([{ ...leaf('1', '美容'), children: [{ ...leaf('11', 'SPA水疗'), children: [leaf('111', 'SPA连锁')] }] }])
  expect(findNamesByCode(trades, '111')).toBe('美容 / SPA水疗 / SPA连锁')
  expect(searchMCC(trades, ' spa ').map(({ value }) => value)).toEqual(['11'])
  expect(searchMCC(trades, ' ')).toEqual([])
  expect(placeName([{ text: '北京市', value: '1', children: [{ text: '北京市', value: '2' }] }], '2')).toBe('北京市')
})

test('a picture is halved until it fits, and given up when that gains nothing', async () => {
  const picture = (size: number) => new Blob([new Uint8Array(size)])
  const half = async ({ size }: Blob) => picture(size >> 1)
  const fits = picture(largestPicture)
  expect(await imageCompress(fits, half)).toBe(fits)
  expect((await imageCompress(picture(largestPicture * 3), half))!.size).toBe((largestPicture * 3) / 4)
  expect(await imageCompress(picture(largestPicture + 1), async same => same)).toBeUndefined()
})
