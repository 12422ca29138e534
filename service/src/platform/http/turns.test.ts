import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { turns } from './turns'

test('whoever asks for a thousand things at once waits for himself', async () => {
  const inTurn = turns(4)
  const done: string[] = []
  let most = 0
  let served = 0
  const ask = (who: string) =>
    inTurn(who, async () => {
      most = Math.max(most, ++served)
      await sleep(1)
      served--
      done.push(who)
    })
  await Promise.all([...Array.from({ length: 100 }, () => ask('flood')), ask('a'), ask('b'), ask('c')])
  expect(most).toBe(4)
  expect(Math.max(...['a', 'b', 'c'].map(who => done.indexOf(who)))).toBeLessThan(12)
  await expect(inTurn('a', () => Promise.reject(new Error('failed')))).rejects.toThrow('failed')
  expect(await inTurn('a', async () => 1)).toBe(1)
})

test.each([
  // who asks, one after the other, for what never ends                who is served
  ['one alone has all places but one', 'a a a a a', 'a a a'],
  ['the last place is for whoever has none', 'a a b b a c', 'a a b c'],
])('%s', async (_, asking, served) => {
  const inTurn = turns(4)
  const begun: string[] = []
  for (const who of asking.split(' ')) void inTurn(who, () => new Promise(() => begun.push(who)))
  await sleep(1)
  expect(begun.join(' ')).toBe(served)
})
