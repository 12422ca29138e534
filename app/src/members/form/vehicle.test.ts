import { expect, test } from 'vitest'
import { lacksPlate, newVehicle } from './vehicle'

const hours = { id: 1, name: '工时', type: 3 as const, value: '' }

test.each([
  [{}, false],
  [{ show: true }, false],
  [{ model: '东方红' }, true],
  [{ field: [{ ...hours, value: '1250' }] }, true],
  [{ license: '皖T01', model: '东方红' }, false],
])('what was typed of a vehicle without a plate is not dropped: %j', (typed, lacks) =>
  expect(lacksPlate([newVehicle(), { ...newVehicle('', [hours]), ...typed }])).toBe(lacks),
)
