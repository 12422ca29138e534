// What the demo shop has bought for its shelves, and from whom.
import type { DemoCall, DemoInside } from '..'

export async function fillStock(_call: DemoCall, _inside: DemoInside) {}
