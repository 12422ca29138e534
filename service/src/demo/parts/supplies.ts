// What the demo shop has ordered for itself.
import type { DemoCall, DemoInside } from '..'

export async function fillSupplies(_call: DemoCall, _inside: DemoInside) {}
