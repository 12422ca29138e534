// Builds the app for phones and writes the Android and iOS projects.
import { cpSync, rmSync } from 'node:fs'

if (!process.env.VITE_SERVICE?.startsWith('https://')) {
  console.error('Name the service that the phones will call; they want HTTPS: VITE_SERVICE=https://shop.example npm run phone')
  process.exit(1)
}
await import('./install.mjs')
const { buildApp } = await import('./build.mjs')
const { writeProjects } = await import('./phone-projects.mjs')
rmSync('app/dist/phone', { recursive: true, force: true })
cpSync(await buildApp(), 'app/dist/phone', { recursive: true, filter: file => !/\.(br|gz)$/.test(file) })
writeProjects('app')
console.log('Written: app/android for Android Studio, app/ios/App/App.xcodeproj for Xcode.')
