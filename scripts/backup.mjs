// Writes a backup, or fills an empty place from one:
//   npm run backup -- FILE
//   npm run restore -- FILE
import './install.mjs'

const [action, file] = process.argv.slice(2)
if (!file) {
  console.error(`Name the file: npm run ${action} -- FILE`)
  process.exit(1)
}
const { register } = await import('tsx/esm/api')
register()
const { backUpTo, restoreFrom } = await import('../service/src/platform/backup/command.ts')
const { readConfig } = await import('../service/src/platform/config.ts')
try {
  const config = readConfig()
  process.env.TZ = config.timeZone
  console.log(await (action === 'backup' ? backUpTo : restoreFrom)(config, file))
} catch (error) {
  console.error(`That did not work: ${(error.cause ?? error).message}`)
  process.exitCode = 1
}
