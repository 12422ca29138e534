// Seckills, group buys and bargains of the demo shop.
import type { DemoCall, DemoInside } from '..'

export async function fillActivities(_call: DemoCall, _inside: DemoInside) {}
