import { expect, test } from 'vitest'
import { fieldOf } from './marked'

const phone = [['原手机号:'], ['登录密码:', '请输入密码'], ['新手机号:', '请输入新手机号'], ['验 证 码 :', '请输入验证码']]
const register = [['', '店铺名'], ['', '各行业功能不同，请选择所属行业'], ['', '手机号'], ['', '请输入密码'], ['用户服务协议']]

/** Two kinds of one thing. */
const sizes = [
  ['', '商品名称:'],
  ['条码690', '商品条码'],
  ['条码6901', '商品条码'],
]

test.each([
  ['条码6901已用于“洗发水 大瓶”', sizes, 2],
  ['请输入6~32位登录密码', phone, 1],
  ['请输入新手机号', phone, 2],
  ['验证码不正确', phone, 3],
  ['网络错误，请检查网络！！！', phone, -1],
  ['请选择行业', register, 1],
  ['请设置正确密码', register, 3],
  ['您未同意用户服务协议和隐私协议', register, 4],
  [
    '账号不能为空',
    [
      ['', '账号/手机号'],
      ['', '密码'],
    ],
    0,
  ],
  [
    '结束时间不可小于开始时间',
    [
      ['', '开始时间'],
      ['', '结束时间'],
    ],
    1,
  ],
])('"%s" is about one of the fields, or none', (message, fields, found) => expect(fieldOf(message, fields)).toBe(found))
