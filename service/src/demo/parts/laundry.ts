// Clothes that wait in the demo shop.
import type { DemoCall, DemoInside } from '..'

export async function fillLaundry(_call: DemoCall, _inside: DemoInside) {}
