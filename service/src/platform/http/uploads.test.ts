import { spawnSync } from 'node:child_process'
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { and, eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { drawRiddle } from '../../account/riddle'
import { users } from '../../members/schema'
import { store, upload } from '../schema'
import { testShop, type TestUser } from '../testing'
import { hashPassword } from './session'
import { giveUpUploads, removeUploads } from './uploads'

const shop = await testShop()
const { db } = shop.service

async function send(who: TestUser, content: Buffer | string = drawRiddle('ACDE')) {
  const form = new FormData()
  form.append('file', new Blob([content]), 'picture')
  const request = new Request('http://shop', { method: 'POST', body: form })
  const reply = await shop.http.inject({
    method: 'POST',
    url: '/api/upload',
    payload: Buffer.from(await request.arrayBuffer()),
    headers: { 'content-type': request.headers.get('content-type')!, apitoken: who.token, storeid: String(who.store) },
  })
  return reply.json()
}
const picture = async (who: TestUser): Promise<string> => (await send(who)).data.src
const open = (address: string) => shop.http.inject({ url: address })

test('a picture is kept for whoever has its address, and by no cache on the way', async () => {
  const reply = await open(await picture(shop))
  expect(reply.headers).toMatchObject({ 'content-type': 'image/png', 'x-content-type-options': 'nosniff' })
  expect(reply.headers['cache-control']).toBe('private, max-age=31536000, immutable')
  for (const content of ['<svg onload="alert(1)">', '%PDF-1.7\n%âãÏÓ\n1 0 obj\n<<>>\nendobj\n'])
    expect((await send(shop, content)).msg).toBe('只能上传图片')
  expect((await send({ ...shop, token: '' })).code).toBe(-999)
})

test('an account sends so many a day, and a store keeps so much', async () => {
  const clerk = await shop.operator()
  const row = { store_id: shop.store, admin_id: clerk.id, bytes: 1000 }
  await db.insert(upload).values(Array.from({ length: 500 }, (_, n) => ({ ...row, name: `${n}.png` })))
  expect((await send(clerk)).msg).toBe('今天上传的图片过多，请明天再试')
  const stranger = await shop.stranger()
  const large = Array.from({ length: 3 }, (_, n) => ({ store_id: stranger.store, admin_id: 1, bytes: 2 ** 31 - 1, name: `large ${n}.png` }))
  await db.insert(upload).values(large)
  expect((await send(stranger)).msg).toBe('门店的图片空间已满')
  expect((await send(shop)).code).toBe(0)
  // Nor does a chain keep as much as it likes, by opening branches.
  const branch = await shop.branch()
  const many = Array.from({ length: 25 }, (_, n) => ({ store_id: branch.store, admin_id: 1, bytes: 2 ** 31 - 1, name: `branch ${n}.png` }))
  await db.insert(upload).values(many)
  expect((await send(shop)).msg).toBe('门店的图片空间已满')
  await db.delete(upload).where(eq(upload.store_id, branch.store))
})

test('the pictures of a store go with its data, unless the store or its chain still shows them', async () => {
  const branch = await shop.branch()
  const [logo, face, shared, other] = [await picture(branch), await picture(branch), await picture(branch), await picture(shop)]
  await db.update(store).set({ avatar: logo }).where(eq(store.id, branch.store))
  await shop.call('/users/post', { name: '王芳', avatar: shared })
  const { users_id } = await branch.call('/users/post', { name: '李娜', avatar: face })

  await db.transaction(async tx => {
    await tx.delete(users).where(and(eq(users.id, users_id)))
    await giveUpUploads(tx, branch.store, new Date())
  })
  await removeUploads.run(shop.service)
  const found = []
  for (const address of [logo, face, shared, other]) found.push((await open(address)).statusCode)
  expect(found).toEqual([200, 404, 200, 200])
  expect(await db.$count(upload, eq(upload.store_id, branch.store))).toBe(2)
})

test('while the folder of the pictures gives no answer, people can still sign in', async () => {
  const files = ['.folder', '1.png', '2.png', '3.png', '4.png'].map(name => join(shop.service.dataDir, 'uploads', name))
  // Whoever opens a pipe waits until somebody writes to it.
  spawnSync('mkfifo', files)
  const pictures = Promise.all([1, 2, 3, 4].map(name => open(`/uploads/${name}.png`)))
  // While the first is reckoned the pictures have been asked for.
  await hashPassword('secret')
  await hashPassword('secret')
  for (const file of files.slice(1)) rmSync(file)
  writeFileSync(files[0]!, '')
  expect((await pictures).map(({ statusCode }) => statusCode)).toEqual([404, 404, 404, 404])
})
