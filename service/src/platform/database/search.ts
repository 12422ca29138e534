// Finds a part of a name through an index, in writing without spaces between words too.
import { sql, type SQL } from 'drizzle-orm'
import { text, type PgColumn } from 'drizzle-orm/pg-core'

/** Holds the `pieces` of what is searched; give it a `gin` index. */
export const searchable = () =>
  text()
    .array()
    .notNull()
    .default(sql`'{}'`)

/** The characters of a text, and each with the one after it. */
export function searchPieces(words: string): string[] {
  const letters = [...words.toLowerCase()]
  return [...new Set([...letters, ...letters.slice(1).map((letter, i) => letters[i]! + letter)])]
}

/** Whether the words contain what is wanted, where `index` holds their pieces. */
export function contains(index: PgColumn, words: PgColumn | SQL, wanted: string): SQL {
  const wantedPieces = searchPieces(wanted)
  const longest = [...wanted].length > 1 ? wantedPieces.filter(piece => [...piece].length > 1) : wantedPieces
  return sql`(${index} @> ${sql.param(longest)}::text[] and strpos(lower(${words}), ${wanted.toLowerCase()}) > 0)`
}
