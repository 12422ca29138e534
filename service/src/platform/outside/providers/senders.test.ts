// Mail, push and WeChat.
import { createServer } from 'node:net'
import { expect, test } from 'vitest'
import type { Message } from '../index'
import { filledText } from '../texts'
import { providers } from './index'
import { listening, standIn } from './testing'

const outside = (settings: Record<string, string>) => providers(undefined as never, settings)

/** Speaks as much SMTP as a letter needs. */
async function mailServer(received: string[]) {
  const server = createServer(socket => {
    let letter: string | undefined
    const writeLine = (line: string) => socket.write(`${line}\r\n`)
    writeLine('220 ready')
    socket.on('data', data => {
      const text = data.toString()
      if (letter !== undefined) {
        letter += text
        if (!letter.endsWith('\r\n.\r\n')) return
        received.push(letter)
        letter = undefined
        return writeLine('250 ok')
      }
      if (text.startsWith('EHLO')) return writeLine('250-here\r\n250 AUTH PLAIN')
      if (text.startsWith('AUTH')) {
        const known = Buffer.from(text.split(' ')[2]!, 'base64').toString() === '\0us\0pass word'
        return writeLine(known ? '235 ok' : `535 not ${text}`)
      }
      if (text.startsWith('RCPT') && text.includes('nobody')) return writeLine('550 no such user')
      if (text.startsWith('DATA')) letter = ''
      writeLine(letter === '' ? '354 go on' : '250 ok')
    })
  })
  return `127.0.0.1:${await listening(server)}`
}

test('a letter arrives with what is attached, and says why it does not', async () => {
  const received: string[] = []
  const server = await mailServer(received)
  const mail = (key: string, at = server) => outside({ MAIL_SERVER: `smtp://us:${key}@${at}`, MAIL_FROM: '平台 <office@shop.example>' })
  const letter: Message = {
    kind: 'mail',
    to: 'boss@shop.example',
    text: '会员信息，请查收',
    attachment: { name: '会员.csv', content: Buffer.from('安,1') },
  }
  await mail('pass%20word').send(letter)
  expect(received).toHaveLength(1)
  for (const part of ['To: boss@shop.example', 'office@shop.example', Buffer.from('安,1').toString('base64')])
    expect(received[0]).toContain(part)
  await expect(mail('pass%20word').send({ ...letter, to: 'nobody@shop.example' })).rejects.toMatchObject({ reason: 'undeliverable' })
  await expect(mail('wrong').send(letter)).rejects.toThrow(/^mail server: 535$/)
  await expect(mail('wrong', '127.0.0.1:1').send(letter)).rejects.toThrow('mail server: connect ECONNREFUSED 127.0.0.1:1')
})

test('a push reaches one phone, with what the app opens', async () => {
  const asked: unknown[] = []
  const server = await standIn(({ headers, url, body }) => {
    if (headers.authorization !== `Basic ${Buffer.from('us:key').toString('base64')}`) return [401, { error: { code: 1004 } }]
    const sent = JSON.parse(body)
    asked.push([url.pathname, sent])
    return sent.audience.registration_id[0] === 'gone'
      ? [400, { error: { code: 1011, message: 'no such audience' } }]
      : { sendno: '0', msg_id: '1' }
  })
  const message: Message = { kind: 'push', to: 'phone', text: '收款到账', badge: 120, extras: { event: 'scanPay', data: { id: 7 } } }
  const push = outside({ JPUSH_SERVER: server, JPUSH_APP: 'us', JPUSH_SECRET: 'key' })
  await push.send(message)
  const extras = { event: 'scanPay', data: '{"id":7}' }
  const notification = { android: { alert: '收款到账', extras, badge_set_num: 99 }, ios: { alert: '收款到账', extras, badge: 120 } }
  expect(asked).toMatchObject([['/v3/push', { platform: 'all', audience: { registration_id: ['phone'] }, notification }]])
  await expect(push.send({ ...message, to: 'gone' })).rejects.toMatchObject({ reason: 'undeliverable' })
  await expect(outside({ JPUSH_SERVER: server, JPUSH_APP: 'us', JPUSH_SECRET: 'no' }).send(message)).rejects.toThrow('JPush: 401 1004')
})

test('WeChat says who has signed in, once for each code', async () => {
  const server: string = await standIn(({ url }) => {
    const { appid, secret, code, access_token, openid } = Object.fromEntries(url.searchParams)
    if (url.pathname === '/face') return {}
    if (url.pathname === '/sns/userinfo')
      return access_token === 'his' && openid === 'o1' ? { openid, nickname: '周敏', headimgurl: `${server}/face` } : { errcode: 40001 }
    if (appid !== 'app' || secret !== 'key') return { errcode: 40125, errmsg: `invalid secret ${secret}` }
    return code === 'good' ? { access_token: 'his', openid: 'o1' } : { errcode: code === 'used' ? 40163 : 40029 }
  })
  const wechat = (key: string) => outside({ WECHAT_SERVER: server, WECHAT_APP: 'app', WECHAT_APP_SECRET: key }).wechat
  // What is no picture is none.
  expect(await wechat('key')('good')).toEqual({ openid: 'o1', nickname: '周敏', avatar: '' })
  expect([await wechat('key')('used'), await wechat('key')('made up')]).toEqual([undefined, undefined])
  await expect(wechat('wrong')('good')).rejects.toThrow(/^WeChat: error 40125$/)
})

test('a notice reaches a follower, also when the token that services share has ended', async () => {
  let token = 0
  const sent: object[] = []
  const server = await standIn(({ url, body }) => {
    const given = JSON.parse(body)
    if (url.pathname === '/cgi-bin/stable_token')
      return given.secret === 'key' ? { access_token: `t${token}`, expires_in: 7200 } : { errcode: 40125 }
    if (url.searchParams.get('access_token') !== `t${token}`) return { errcode: 42001 }
    if (given.touser === 'left') return { errcode: 43004 }
    if (Object.values<{ value: string }>(given.data).some(({ value }) => !value)) return { errcode: 47003 }
    sent.push(given)
    return { errcode: 0 }
  })
  const WECHAT_TEMPLATES = JSON.stringify({ notice: { id: 'T1', title: 'thing1', content: 'thing2' } })
  const { send } = outside({ WECHAT_SERVER: server, WECHAT_ACCOUNT: 'us', WECHAT_ACCOUNT_SECRET: 'key', WECHAT_TEMPLATES })
  const notice = (to: string): Message => ({
    kind: 'wechat',
    to,
    reference: `to-${to}`,
    ...filledText('notice', { title: '放假通知', content: '一二三四五六七八九十'.repeat(3) }),
  })
  await send(notice('o1'))
  token++
  await send(notice('o2'))
  await expect(send(notice('left'))).rejects.toMatchObject({ reason: 'undeliverable' })
  const data = { thing1: { value: '放假通知' }, thing2: { value: '一二三四五六七八九十一二三四五六七八九…' } }
  expect(sent).toEqual(['o1', 'o2'].map(touser => ({ touser, template_id: 'T1', data, client_msg_id: `to-${touser}` })))
  const issue = filledText('car_issue', { store: '店', car: '车', found: '漏油' })
  await expect(send({ ...notice('o1'), ...issue })).rejects.toThrow('WECHAT_TEMPLATES 中的 car_issue')
  // For good: what the field takes of it is nothing.
  const nameless = filledText('notice', { title: '', content: '休息' })
  await expect(send({ ...notice('o1'), ...nameless })).rejects.toMatchObject({ reason: 'undeliverable' })
})

test.each([
  ['thing3', '一二三四五六七八九十'.repeat(3), '一二三四五六七八九十一二三四五六七八九…'],
  ['const1', '已到店', '已到店'],
  ['character_string2', '单号 A-12/3', 'A-12/3'],
  ['phrase4', '悦己SPA美容养生馆', '悦己美容养'],
  ['name1', '周敏 138', '周敏'],
  ['car_number5', '浙A·D12345', '浙AD12345'],
  ['car_number5', '爱车', '爱车'],
])('the field %s takes “%s” as “%s”', async (field, given, value) => {
  let data = {}
  const server = await standIn(({ url, body }) => {
    if (url.pathname === '/cgi-bin/stable_token') return { access_token: 't', expires_in: 7200 }
    data = JSON.parse(body).data
    return { errcode: 0 }
  })
  const WECHAT_TEMPLATES = JSON.stringify({ notice: { id: 'T1', title: field } })
  const { send } = outside({ WECHAT_SERVER: server, WECHAT_ACCOUNT: 'us', WECHAT_ACCOUNT_SECRET: 'key', WECHAT_TEMPLATES })
  await send({ kind: 'wechat', to: 'o1', ...filledText('notice', { title: given, content: '' }) })
  expect(data).toEqual({ [field]: { value } })
})
