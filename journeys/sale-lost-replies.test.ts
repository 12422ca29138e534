import { test } from 'vitest'
import { person } from './person'
import { sellAllDay } from './sales'

const cashier = await person()

test(
  'a cashier sells, puts aside and scans while the network loses the first reply to everything',
  () => sellAllDay(cashier, true),
  120_000,
)
