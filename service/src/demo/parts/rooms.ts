// The demo shop's rooms, and who is in them.
import type { DemoCall, DemoInside } from '..'

export async function fillRooms(_call: DemoCall, _inside: DemoInside) {}
