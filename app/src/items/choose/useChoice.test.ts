import { expect, test } from 'vitest'
import { useChoice } from './useChoice'

test('a choice keeps its order and what was known of it, whatever the list shows', () => {
  const chosen = useChoice<{ id: number; cost: string }, { number: number }>([{ id: 7, cost: '5.00', number: 1 }])
  chosen.set({ id: 3, cost: '2.00' }, { number: 2 })
  chosen.set({ id: 7, cost: '9.00' }, { number: 4 })
  expect(chosen.rows).toEqual([
    { id: 7, cost: '5.00', number: 4 },
    { id: 3, cost: '2.00', number: 2 },
  ])
  chosen.drop({ id: 7, cost: '' })
  expect(chosen.of({ id: 7, cost: '' })).toBeUndefined()
  expect(chosen.of({ id: 3, cost: '' })?.number).toBe(2)
})
