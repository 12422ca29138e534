// Holds a large store, and the app on a slow phone, to their budgets.
import type { ApiResponse } from '@velmora/contract/wire'
import { sql } from 'drizzle-orm'
import { hashPassword, samePassword } from '../platform/http/session'
import { createDatabase, testServer } from '../platform/testing-server'
import { billFigures, counter } from './bills'
import { phoneFigures } from './browser'
import { fillStore } from './fill'
import { memberFigures } from './members'
import { reportFigures } from './reports'
import { cashiers, openStore, password, type Figure } from './store'
import { yearReports } from './year'

const missed: string[] = []

function print(name: string, ...cells: (string | number)[]) {
  // A Chinese character is as wide as two others.
  const wide = name.replace(/[^\u4e00-\u9fff]/g, '').length
  console.log(name.padEnd(34 - wide) + cells.map(cell => String(cell).padStart(10)).join(''))
}

/** What was measured last stands beside its budget. */
function check(name: string, kept: boolean, ...cells: (string | number)[]) {
  if (!kept) missed.push(name)
  print(name, ...cells, kept ? '' : 'missed')
}

const median = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]!

async function time(run: () => Promise<unknown>, times: number): Promise<number> {
  const taken = []
  for (let i = 0; i < times; i++) {
    const start = performance.now()
    await run()
    taken.push(performance.now() - start)
  }
  return median(taken)
}

async function measure({ name, ours, bare, times }: Figure) {
  // As in a service that has run for a while.
  await time(ours, 200)
  await time(bare, 50)
  // In turns, so that both meet the same machine.
  const rounds = []
  for (let round = 0; round < 7; round++) rounds.push([await time(ours, 30), await time(bare, 30)] as const)
  const [took, least] = [median(rounds.map(([a]) => a)), median(rounds.map(([, b]) => b))]
  check(name, took / least <= times, took.toFixed(2), least.toFixed(2), (took / least).toFixed(2), times)
}

const server = await testServer([])
await createDatabase(server, 'bench')
const bench = await openStore(server.url('bench'))

/** Both sides check the password, which is slow on purpose. */
async function signIn(): Promise<Figure> {
  const hash = await hashPassword(password)
  const [who] = await bench.ask<{ id: number }>('select id::int from admin limit 1')
  let visits = 0
  return {
    name: 'sign-in',
    async ours() {
      // Each time from elsewhere: one place may not try that often.
      const remoteAddress = `10.0.${visits >> 8}.${visits++ & 255}`
      const payload = { account: 'cashier0', password }
      const reply = await bench.http.inject({ method: 'POST', url: '/api/login/password', payload, remoteAddress })
      if (reply.json<ApiResponse>().code !== 0) throw new Error(reply.body)
    },
    async bare() {
      await samePassword(password, hash)
      await bench.ask('insert into session (token_hash, admin_id, seen_at) values ($1, $2, now())', [`bare ${visits++}`, who!.id])
    },
    times: 1.5,
  }
}

console.log('Filling a store…')
await fillStore(bench)
await bench.db.execute(sql`vacuum analyze`)

print('a large store', 'ours ms', 'best SQL', 'times', 'budget')
for (const figure of [...memberFigures(bench), ...(await billFigures(bench)), ...reportFigures(bench), await signIn()])
  await measure(figure)

/** A bill is priced and settled, and then the home screen asks for the takings. */
const { next, price, settle } = await counter(bench)
const end = performance.now() + 10_000
let sales = 0
await Promise.all(
  Array.from({ length: cashiers }, async (_, cashier) => {
    while (performance.now() < end) {
      const sale = next(cashier)
      await price(sale)
      await settle(sale)
      await bench.call('/tongji', { type: 'index1_2' }, cashier)
      sales++
    }
  }),
)
print('', 'a second', 'budget')
check(`whole sales of ${cashiers} cashiers`, sales / 10 >= 150, (sales / 10).toFixed(0), 150)

const wholeYear = await yearReports(bench)
print('reports over a year', 'ms', 'budget')
for (const [name, run] of wholeYear) {
  const took = await time(run, 5)
  check(name, took <= 1000, took.toFixed(0), 1000)
}
await bench.close()

await createDatabase(server, 'demo')
const { requests, kB, taps } = await phoneFigures(server.url('demo'))
server.stop()
print('the app on a slow phone', 'measured', 'budget')
check('requests up to the home screen', requests <= 10, requests, 10)
check('kB up to the home screen', kB <= 110, kB.toFixed(0), 110)
for (const { name, ms } of taps) check(`ms to the first text of ${name}`, ms <= 100, ms.toFixed(0), 100)

console.log(missed.length ? `Missed: ${missed.join(', ')}` : 'All budgets are kept.')
