import { defineConfig } from 'drizzle-kit'

export default defineConfig({ dialect: 'postgresql', schema: './service/src/**/schema.ts', out: './service/migrations' })
