import { expect, test } from 'vitest'
import { handOver, type CarItemLine } from './order'

const people = (names: string) => [...names].map(name => ({ id: name.codePointAt(0)!, name, job_id: 1, money: '' }))

test.each([
  // the car was with, is with; who served its lines, who serves them now
  ['', 'AB', ['', 'C'], ['AB', 'CAB']],
  ['A', 'AB', ['A', 'C'], ['AB', 'CB']],
  ['AB', 'B', ['AB', 'A', 'C'], ['B', 'B', 'C']],
])('a car that was with "%s" is given to "%s"', (before, now, served, serve) => {
  const lines = served.map(names => ({ number: 1, product: { staff: people(names) } }) as CarItemLine)
  handOver(lines, people(before), people(now))
  expect(lines.map(({ product }) => product.staff.map(({ name }) => name).join(''))).toEqual(serve)
})
