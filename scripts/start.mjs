import './install.mjs'
import { endWithNpm } from './npm.mjs'

const { buildApp } = await import('./build.mjs')
process.env.APP_DIR = await buildApp()
const { register } = await import('tsx/esm/api')
register()
await import('../service/src/main.ts')
endWithNpm('start')
