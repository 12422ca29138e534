import { expect, test } from 'vitest'
import { turns } from './turns'

test('whoever asks for a thousand things at once waits for himself', async () => {
  const inTurn = turns(4, 2)
  const done: string[] = []
  let most = 0
  let served = 0
  const ask = (who: string) =>
    inTurn(who, async () => {
      most = Math.max(most, ++served)
      await new Promise(resolve => setTimeout(resolve, 1))
      served--
      done.push(who)
    })
  await Promise.all([...Array.from({ length: 100 }, () => ask('flood')), ask('a'), ask('b'), ask('c')])
  expect(most).toBe(4)
  expect(Math.max(...['a', 'b', 'c'].map(who => done.indexOf(who)))).toBeLessThan(12)
  await expect(inTurn('a', () => Promise.reject(new Error('failed')))).rejects.toThrow('failed')
  expect(await inTurn('a', async () => 1)).toBe(1)
})
