import './install.mjs'

const { register } = await import('tsx/esm/api')
register()
await import('../service/src/bench/index.ts')
