import type { Counter } from './bills'
import { people } from './fill'
import { password, type Bench } from './store'

/** A call that a shop makes all day. */
interface Daily {
  name: string
  run(): Promise<unknown>
  /** What answers it in the database: that is the same on every machine. */
  statements: number
  ms?: number
}

export function dailyCalls({ call, http }: Bench, { next, price, settle }: Counter): Daily[] {
  const members = (name: string) => () => call('/users', { name, page: 1, limit: 30 })
  let visits = 0
  async function signIn() {
    // Each time from elsewhere: one place may not try that often.
    const remoteAddress = `10.0.0.${visits++}`
    const payload = { account: 'cashier0', password }
    const reply = await http.inject({ method: 'POST', url: '/api/login/password', payload, remoteAddress })
    if (reply.json<{ code: number }>().code !== 0) throw new Error(reply.body)
  }
  return [
    { name: 'members by name', run: members(people[5_000]!.name), statements: 4 },
    { name: 'member by phone', run: members(people[77_777]!.mobile), statements: 4 },
    { name: 'member list, first page', run: members(''), statements: 4 },
    { name: 'price of a bill', run: () => price(next()), statements: 5 },
    { name: 'settled bill', run: () => settle(next()), statements: 27 },
    { name: 'takings on the home screen', run: () => call('/tongji', { type: 'index1_2' }), statements: 3 },
    { name: 'statistics', run: () => call('/tongji', { type: 'new_app' }), statements: 11 },
    // The password is checked slowly on purpose.
    { name: 'sign-in', run: signIn, statements: 23, ms: 300 },
  ]
}
