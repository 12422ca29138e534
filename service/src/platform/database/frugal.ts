import type pg from 'pg'

/** How many prepared queries a connection keeps; each takes some of the server's memory. */
const mostNames = 500
/** A query that comes this often on one connection is prepared: it is not parsed again, and as a rule not planned either. */
const worthPreparing = 4

/** A range may be a day or a year, and each needs a plan of its own: one that served both could take minutes. */
const range = /([<>]=?|between) \(?\$/

const names = new Map<string, string>()

/** A connection that sends the queries of one turn at once, and prepares those that it sends again and again. */
export function frugal(client: pg.PoolClient) {
  const { stream } = (client as unknown as { connection: { stream: import('node:net').Socket } }).connection
  const timesAsked = new Map<string, number>()
  const query = client.query.bind(client) as (question: unknown, ...rest: unknown[]) => unknown

  function named(question: unknown, values: unknown) {
    const { text, name } = question as pg.QueryConfig
    // Without values it may be several statements.
    if (!text || name || !Array.isArray(values) || !values.length || range.test(text)) return question
    const times = (timesAsked.get(text) ?? 0) + 1
    if (times === 1 && timesAsked.size === mostNames) return question
    timesAsked.set(text, times)
    if (times < worthPreparing) return question
    if (!names.has(text)) names.set(text, `often_${names.size}`)
    return { ...(question as object), name: names.get(text) }
  }

  client.query = ((question: unknown, ...rest: unknown[]) => {
    if (!stream.writableCorked) {
      stream.cork()
      process.nextTick(() => stream.uncork())
    }
    return query(named(question, rest[0]), ...rest)
  }) as typeof client.query
}
