// Stand-ins for providers, on this machine.
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo, Server } from 'node:net'
import { afterAll } from 'vitest'

export interface Asked {
  method: string
  url: URL
  headers: IncomingMessage['headers']
  body: string
}

/** What it answers: a status of its own stands first. Nothing: it lets one wait, as after a time-out. */
type Answer = [status: number, body: object] | object | undefined

/** Answers where a server for these questions listens until the tests are over. */
export async function standIn(answer: (asked: Asked) => Answer): Promise<string> {
  const server = createServer(async (request, reply) => {
    const parts = []
    for await (const part of request) parts.push(part as Buffer)
    const { method = '', headers } = request
    const response = answer({ method, headers, url: new URL(request.url!, 'http://stand.in'), body: Buffer.concat(parts).toString() })
    if (!response) return request.destroy()
    const [status, body] = Array.isArray(response) ? (response as [number, object]) : [200, response]
    reply.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
  })
  return `http://127.0.0.1:${await listening(server)}`
}

export async function listening(server: Server): Promise<number> {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  afterAll(() => void server.close())
  return (server.address() as AddressInfo).port
}
