import { readFileSync } from 'node:fs'
import type { Id } from '@velmora/contract/wire'
import { cashiers, idsOf, type Bench } from './store'

export interface Sale {
  member: Id
  goods: Id[]
  cashier: number
}

/** What cashiers sell: always to somebody else, three neighbours of the shelf. */
export async function counter(bench: Bench) {
  const { call, ask, store } = bench
  const members = await idsOf(bench, 'users', 50_000)
  const items = await ask<{ id: Id; price: string }>('select id::int, price from product where store_id = $1 order by id', [store])
  let sales = 0
  const lines = ({ goods }: Sale) => JSON.stringify(goods.map(id => ({ id, number: 1, addons: [], typed: 0 })))
  const due = ({ goods }: Sale) => items.filter(({ id }) => goods.includes(id)).reduce((sum, { price }) => sum + Number(price), 0)

  return {
    next(cashier = 0): Sale {
      const place = (++sales * 7) % (items.length - 3)
      return { cashier, member: members[sales % members.length]!, goods: items.slice(place, place + 3).map(({ id }) => id) }
    },
    price: (sale: Sale) =>
      call('/users/record/consume/all/discount', { users_id: sale.member, products: lines(sale), calculate: 1 }, sale.cashier),
    settle: (sale: Sale) =>
      call(
        '/users/record/consume/all',
        { users_id: sale.member, products: lines(sale), payment_method: JSON.stringify([{ id: 4, money: due(sale) }]), deposits: '[]' },
        sale.cashier,
      ),
  }
}

export type Counter = Awaited<ReturnType<typeof counter>>

/** All cashiers at once, for so many seconds; answers how many times each second they did it. */
export async function rush(seconds: number, run: (cashier: number) => Promise<unknown>) {
  const end = performance.now() + seconds * 1000
  let times = 0
  await Promise.all(
    Array.from({ length: cashiers }, async (_, cashier) => {
      for (; performance.now() < end; times++) await run(cashier)
    }),
  )
  return times / seconds
}

/** Milliseconds of processor time that the service and its connections have taken so far; other systems than Linux do not say the latter. */
export async function worked({ ask }: Bench) {
  const { user, system } = process.cpuUsage()
  const connections = await ask<{ pid: number }>(`select pid from pg_stat_activity where backend_type = 'client backend'`)
  const ticks = ({ pid }: { pid: number }) => {
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(' ')
    return Number(fields[13]) + Number(fields[14])
  }
  const database = process.platform === 'linux' ? connections.reduce((sum, one) => sum + ticks(one) * 10, 0) : undefined
  return { service: (user + system) / 1000, database }
}
