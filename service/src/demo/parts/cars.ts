// Cars in the care of the demo shop.
import type { DemoCall, DemoInside } from '..'

export async function fillCars(_call: DemoCall, _inside: DemoInside) {}
