// What the demo shop sells online.
import type { DemoCall, DemoInside } from '..'

export async function fillMall(_call: DemoCall, _inside: DemoInside) {}
