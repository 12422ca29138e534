/** Notes what went wrong and where, but not what was sent: that holds people's data. */
export function logError(where: string, error: unknown) {
  const { query = '', cause = error, stack = '' } = error as Error & { query?: string }
  const steps = stack.split('\n').filter(line => line.startsWith('    at '))
  console.error([`${where}: ${cause instanceof Error ? cause.message : cause}`, query, ...steps].filter(Boolean).join('\n'))
}
