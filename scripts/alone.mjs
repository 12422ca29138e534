import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'

/** Only one process can hold it, and however that ends, it is free again: a file would stay. */
const port =
  20_000 +
  (createHash('sha256')
    .update(import.meta.url)
    .digest()
    .readUInt16BE() %
    12_000)

/** Another program may have it by chance, and for ever: installing and building take less than these ten minutes. */
async function holdPort(until = Date.now() + 600_000) {
  const place = createServer().listen(port, '127.0.0.1')
  try {
    await once(place, 'listening')
  } catch (error) {
    if (error.code !== 'EADDRINUSE' || Date.now() > until) return place
    await sleep(200)
    return holdPort(until)
  }
  return place
}

/** Commands that are started together in this folder do this one after the other. */
export async function alone(run) {
  const place = await holdPort()
  try {
    return await run()
  } finally {
    place.close()
  }
}
