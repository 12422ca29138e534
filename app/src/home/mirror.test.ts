import type { StoreInfoReply } from '@velmora/contract/home/store'
import { expect, test } from 'vitest'
import { storage } from '@/platform/storage'
import { mirrorStore } from './mirror'

test('the phone keeps the store, but not where its money is paid out to', () => {
  const info = { id: 7, nickname: '悦容', bank_name: '林悦', bank_number: '6214830112345678', wx_openid: 'o-1' }
  const edition = { version: '1.0.0', version_code: 1 }
  mirrorStore({ info, tokenInfo: { is_admin: 1 }, edition } as StoreInfoReply)
  expect(storage.get('userinfo')).toEqual({ id: 7, nickname: '悦容' })
  expect(JSON.stringify({ ...localStorage })).not.toMatch(/6214|o-1/)
})

test('an address that was emptied on another phone is gone from this one', () => {
  storage.set('email', 'boss@example.com')
  mirrorStore({ info: { email: '' }, tokenInfo: { is_admin: 1 }, edition: {} } as StoreInfoReply)
  expect(storage.get('email')).toBe('')
})
