import { expect, test } from 'vitest'
import { setCustomersAddress } from '../platform/qr'
import { testShop } from '../platform/testing'

const hex = (text: string) => Buffer.from(text, 'latin1').toString('hex')

test('print settings: read by everybody, saved by field with the right, and known to the home screen', async () => {
  const shop = await testShop()
  const cashier = await shop.operator()
  expect(await cashier.call('/print/info')).toMatchObject({ print_switch: 0, specs: '58', title: '' })
  await shop.call('/print/save', { print_switch: 1, title: '我的店' })
  await (await shop.operator('printSetting')).call('/print/save', { specs: '80', worker_switch: 0 })
  expect(await cashier.call('/print/info')).toMatchObject({ print_switch: 1, specs: '80', title: '我的店', worker_switch: 0 })
  expect((await cashier.call('/setting', { key: 'payment_commission' })).setting).toMatchObject({ print_switch: 1 })
  expect(await cashier.reply('/print/save', { print_switch: 0 })).toMatchObject({ code: -1, msg: '您无此权限' })
  expect(await (await shop.stranger()).call('/print/info')).toMatchObject({ print_switch: 0, title: '' })
})

test('the code on receipts leads to the page on which customers join the store', async () => {
  const shop = await testShop()
  setCustomersAddress('https://shop.example')
  expect((await shop.call('/store/info', {})).info.qr_decode).toBe(`https://shop.example/store/${shop.store}`)
  setCustomersAddress('')
})

test('the sandbox has a printer that draws what it reads, and can fail', async () => {
  const shop = await testShop()
  const { address } = await shop.call('/print/sandbox')
  expect((await (await shop.operator()).call('/print/sandbox')).address).toBe(address)
  const write = async (bytes: string) =>
    (await shop.http.inject({ method: 'POST', url: address, payload: { width: 58, bytes } })).statusCode
  const setPrinter = (state: string) => shop.sandbox(`printers/${shop.store}`, { state })
  const paper = async () => (await shop.http.inject({ url: `${address}/paper` })).body

  // In the middle and twice as large: "A<" and a Chinese character that comes in two parts.
  await write(`1b40${hex('\x1ba\x01\x1d!\x11A<')}d4`)
  expect(await write(`c3${hex('\n')}`)).toBe(200)
  expect(await paper()).toContain('<text transform="translate(144 24) scale(2 2)" x="0 12 24" y="22">A&#60;悦</text>')
  // Half a character takes the "<" after it along.
  await write(`1b40813c${hex('a>\n')}`)
  expect(await paper()).toContain('>\ufffd&#60;a&#62;</text>')
  const { headers } = await shop.http.inject({ url: `${address}/paper` })
  expect(headers['content-security-policy']).toContain("script-src 'none'")

  await setPrinter('drop')
  const slices = [`1b40${hex('x')}`, ...Array.from({ length: 15 }, () => hex('abcdefghijklmnopqrst'))]
  const replies = []
  for (const slice of slices) replies.push(await write(slice))
  expect([replies.indexOf(410), replies.at(-1)]).toEqual([11, 200])
  await setPrinter('off')
  expect(await write('1b40')).toBe(410)
  expect((await shop.http.inject({ method: 'POST', url: `/sandbox/printers/${shop.store}`, payload: { state: 'on' } })).statusCode).toBe(
    404,
  )
})
