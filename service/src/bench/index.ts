// Holds a large store, and the app on a slow phone, to their budgets.
import { sql } from 'drizzle-orm'
import { createDatabase, testServer } from '../platform/testing-server'
import { counter, rush, worked } from './bills'
import { phoneFigures, soon } from './browser'
import { dailyCalls } from './calls'
import { fillStore } from './fill'
import { cashiers, openStore } from './store'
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
  print(name, ...cells, kept ? 'kept' : 'missed')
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

const server = await testServer([])
await createDatabase(server, 'bench')
const bench = await openStore(server.url('bench'))

console.log('Filling a store…')
await fillStore(bench)
await bench.db.execute(sql`vacuum analyze`)
// Else all that is still being written to the disk.
await bench.db.execute(sql`checkpoint`)

const till = await counter(bench)
print('a large store', 'ms', 'budget', 'statements', 'budget')
for (const { name, run, ms = 30, statements } of dailyCalls(bench, till)) {
  // Until each connection knows the questions.
  await time(run, 10)
  const before = bench.asked()
  const took = await time(run, 20)
  const asked = (bench.asked() - before) / 20
  check(name, took <= ms && asked <= statements, took.toFixed(1), ms, asked, statements)
}

const bill = (cashier: number) => till.settle(till.next(cashier))
// Until the service is warm, which on a busy machine takes longer.
for (let sold = 0; sold < 5000;) sold += await rush(1, bill)
const before = await worked(bench)
const bills = (await rush(10, bill)) * 10
const after = await worked(bench)
print("a member's bill", 'ms', 'budget')
const serviceTime = (after.service - before.service) / bills
check('processor time of the service', serviceTime <= 2, serviceTime.toFixed(2), 2)
if (after.database && before.database) {
  const databaseTime = (after.database - before.database) / bills
  check('processor time of PostgreSQL', databaseTime <= 3, databaseTime.toFixed(2), 3)
}

const sales = await rush(10, async cashier => {
  const sale = till.next(cashier)
  await till.price(sale)
  await till.settle(sale)
  await bench.call('/tongji', { type: 'index1_2' }, cashier)
})
print('', 'a second', 'budget')
check(`whole sales of ${cashiers} cashiers`, sales >= 150, sales.toFixed(0), 150)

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
for (const { name, text, rows } of taps) {
  check(`ms to the first text of ${name}`, text <= soon.text, text.toFixed(0), soon.text)
  if (rows) check(`ms to its rows`, rows <= soon.rows, rows.toFixed(0), soon.rows)
}

console.log(missed.length ? `Missed: ${missed.join(', ')}` : 'All budgets are kept.')
