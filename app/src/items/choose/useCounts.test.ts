import { expect, test } from 'vitest'
import { useCounts } from './useCounts'

const [a, b, c] = [1, 2, 3].map(id => ({ id, name: `${id}` })) as [Row, Row, Row]
interface Row {
  id: number
  name: string
}

test('counts come in the order of the list, and those of rows that are not loaded stay', () => {
  const counts = useCounts<Row>(JSON.stringify([{ ...c, number: 4 }, { ...b, number: '2' }, 7])) // oxfmt-ignore
  counts.set(a, 1)
  expect(counts.among([a, b]).map(({ id, number }) => [id, Number(number)])).toEqual([[1, 1], [2, 2], [3, 4]]) // oxfmt-ignore
  counts.set(b, '')
  counts.set(a, -1)
  expect(counts.among([a, b]).map(({ id }) => id)).toEqual([3])
})
