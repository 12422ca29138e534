import './install.mjs'

const { browser } = await import('./browser.mjs')
const { buildApp } = await import('./build.mjs')
process.env.CHROMIUM = await browser()
process.env.APP_DIR = await buildApp()
const { register } = await import('tsx/esm/api')
register()
await import('../service/src/bench/index.ts')
