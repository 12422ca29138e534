// Coupons that the demo shop has given out, and its alliances.
import type { DemoCall, DemoInside } from '..'

export async function fillCoupons(_call: DemoCall, _inside: DemoInside) {}
