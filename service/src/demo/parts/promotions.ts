// Offers, rebates and draws of the demo shop.
import type { DemoCall, DemoInside } from '..'

export async function fillPromotions(_call: DemoCall, _inside: DemoInside) {}
