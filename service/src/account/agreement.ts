import { readFileSync } from 'node:fs'

const read = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8')

/** What users agree to, as HTML. */
export const agreement = { agreement: read('agreement.html'), privacy: read('privacy.html') }
