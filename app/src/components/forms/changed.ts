/** What a form changes of a record as it came, since somebody else may have changed the rest meanwhile. Of a new one, everything. */
export function changed<T extends object>(now: T, before?: T): Partial<T> {
  if (!before) return now
  const same = (key: string) => JSON.stringify(now[key as keyof T]) === JSON.stringify(before[key as keyof T])
  return Object.fromEntries(Object.entries(now).filter(([key]) => !same(key))) as Partial<T>
}
