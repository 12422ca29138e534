// Stands in for the outside world: nothing leaves the machine, and a tester plays the other side at /sandbox.
import { createHash, randomBytes } from 'node:crypto'
import type { Id } from '@velmora/contract/wire'
import { and, eq, ne } from 'drizzle-orm'
import type { Database } from '../database/database'
import { desk } from './desk'
import type { Outside } from './index'
import { sandbox_charge, sandbox_message, sandbox_printer } from './schema'

export function sandbox(db: Database): Outside {
  const statusOf = async (id: Id) => {
    const [found] = await db.select().from(sandbox_charge).where(eq(sandbox_charge.id, id))
    return found?.status ?? 'refused'
  }
  const ownSignature = 'Velmora'
  return {
    played: true,
    signature: ownSignature,
    async send({ kind, to, text, signature = ownSignature, reference, code = '', extras, attachment }) {
      const file = attachment && { name: attachment.name, content: attachment.content.toString('base64') }
      const shown = kind === 'sms' ? `【${signature}】${text}` : text
      await db.insert(sandbox_message).values({ kind, to, reference, text: shown, code, extras, attachment: file }).onConflictDoNothing()
    },
    payment: {
      async charge({ id, money: amount }, authCode) {
        const status = authCode.endsWith('0') ? 'refused' : authCode.endsWith('9') ? 'waiting' : 'paid'
        await db.insert(sandbox_charge).values({ id, amount, status }).onConflictDoNothing()
        return { status: await statusOf(id) }
      },
      async order({ id, provider, money: amount }, title) {
        const token = randomBytes(16).toString('hex')
        await db.insert(sandbox_charge).values({ id, amount, status: 'waiting', token }).onConflictDoNothing()
        const [order] = await db.select().from(sandbox_charge).where(eq(sandbox_charge.id, id))
        return { sandbox: `/sandbox/cashier/${order!.token}`, provider, amount, title }
      },
      status: statusOf,
      async giveBack(id) {
        await db
          .update(sandbox_charge)
          .set({ status: 'returned' })
          .where(and(eq(sandbox_charge.id, id), ne(sandbox_charge.status, 'refused')))
        return statusOf(id)
      },
    },
    async printer(store_id) {
      const token = randomBytes(16).toString('hex')
      await db.insert(sandbox_printer).values({ store_id, token }).onConflictDoNothing()
      const [printer] = await db.select().from(sandbox_printer).where(eq(sandbox_printer.store_id, store_id))
      return `/sandbox/printer/${printer!.token}`
    },
    ...desk(db),
    async wechat(code) {
      // The same person each time that a tester's phone says the same.
      const openid = createHash('sha256').update(code).digest('hex').slice(0, 28)
      return code ? { openid: `o${openid}`, nickname: `微信用户${openid.slice(0, 4)}`, avatar: '' } : undefined
    },
  }
}
