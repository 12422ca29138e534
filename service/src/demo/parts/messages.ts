// What the demo shop has written to its members.
import type { DemoCall, DemoInside } from '..'

export async function fillMessages(_call: DemoCall, _inside: DemoInside) {}
