// Long replies travel compressed: over a phone's network a list takes a third of the time.
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { FastifyReply, FastifyRequest } from 'fastify'

const compress = promisify(gzip)
/** Shorter ones arrive at once anyway. */
const worthShrinking = 4000

/** For `onSend`: files and streams go as they are. */
export async function shrink(request: FastifyRequest, reply: FastifyReply, payload: unknown) {
  if (typeof payload !== 'string' || payload.length < worthShrinking || !/\bgzip\b/.test(String(request.headers['accept-encoding'])))
    return payload
  reply.header('Content-Encoding', 'gzip').header('Vary', 'Accept-Encoding').removeHeader('Content-Length')
  return compress(payload, { level: 3 })
}
