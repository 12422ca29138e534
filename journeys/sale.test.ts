import { test } from 'vitest'
import { person } from './person'
import { sellAllDay } from './sales'

const cashier = await person()

test('a cashier sells, puts aside and scans', () => sellAllDay(cashier, false), 90_000)
