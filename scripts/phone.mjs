// Builds the app for phones and writes the Android and iOS projects.
import './install.mjs'
import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'

if (!process.env.VITE_SERVICE) {
  console.error('Name the service that the phones will call: VITE_SERVICE=https://shop.example npm run phone')
  process.exit(1)
}
const { buildApp } = await import('./build.mjs')
rmSync('app/dist/phone', { recursive: true, force: true })
cpSync(await buildApp(), 'app/dist/phone', { recursive: true, filter: file => !/\.(br|gz)$/.test(file) })

// Capacitor's command line needs a newer Node.js than the project does.
const tools = ['-y', '-p', 'node@22', '-p', '@capacitor/cli@8.6.3', '--', 'cap']
for (const platform of ['android', 'ios']) {
  const { status } = spawnSync('npx', [...tools, existsSync(`app/${platform}`) ? 'sync' : 'add', platform], {
    cwd: 'app',
    stdio: 'inherit',
  })
  if (status !== 0) process.exit(status ?? 1)
}

// iOS ends an app that opens the camera or Bluetooth without having said why.
const info = 'app/ios/App/App/Info.plist'
const reasons = {
  NSCameraUsageDescription: '用于扫描条码、付款码和拍摄照片',
  NSPhotoLibraryUsageDescription: '用于选择要上传的图片',
  NSPhotoLibraryAddUsageDescription: '用于保存海报',
  NSLocationWhenInUseUsageDescription: '用于设置员工打卡位置',
  NSBluetoothAlwaysUsageDescription: '用于连接小票打印机',
}
let plist = readFileSync(info, 'utf8')
for (const [key, reason] of Object.entries(reasons)) {
  if (!plist.includes(key)) plist = plist.replace(/<\/dict>\s*<\/plist>/, `\t<key>${key}</key>\n\t<string>${reason}</string>\n$&`)
}
// WeChat is asked whether it is there, and comes back by the app's own id.
const config = JSON.parse(readFileSync('app/capacitor.config.json', 'utf8'))
const wechat = config.plugins.CapacitorWechat.appId
if (wechat && !plist.includes('weixinULAPI')) {
  const array = (...items) => `<array>${items.join('')}</array>`
  const schemes = ['weixin', 'weixinULAPI', 'weixinURLParamsAPI'].map(scheme => `<string>${scheme}</string>`)
  const own = `<dict><key>CFBundleURLName</key><string>weixin</string><key>CFBundleURLSchemes</key>${array(`<string>${wechat}</string>`)}</dict>`
  const entries = `<key>LSApplicationQueriesSchemes</key>${array(...schemes)}<key>CFBundleURLTypes</key>${array(own)}`
  plist = plist.replace(/<\/dict>\s*<\/plist>/, `\t${entries}\n$&`)
}
writeFileSync(info, plist)

// The phone's whereabouts are for the place where employees clock in: a search for printers does not ask for them.
const manifest = 'app/android/app/src/main/AndroidManifest.xml'
const permissions = {
  BLUETOOTH_SCAN: 'android:usesPermissionFlags="neverForLocation"',
  ACCESS_COARSE_LOCATION: '',
  ACCESS_FINE_LOCATION: '',
}
let android = readFileSync(manifest, 'utf8')
for (const [name, terms] of Object.entries(permissions)) {
  const permission = `<uses-permission android:name="android.permission.${name}" ${terms} />`
  if (!android.includes(permission)) android = android.replace('</manifest>', `    ${permission}\n</manifest>`)
}

// WeChat answers to these two, in this place.
const wxapi = `app/android/app/src/main/java/${config.appId.replaceAll('.', '/')}/wxapi`
mkdirSync(wxapi, { recursive: true })
for (const name of ['WXEntryActivity', 'WXPayEntryActivity']) {
  const base = 'ee.forgr.plugin.capacitor_wechat.WechatResponseActivity'
  writeFileSync(`${wxapi}/${name}.java`, `package ${config.appId}.wxapi;\n\npublic class ${name} extends ${base} {}\n`)
  const activity = `<activity android:name=".wxapi.${name}" android:exported="true" android:launchMode="singleTask" android:taskAffinity="${config.appId}" android:theme="@android:style/Theme.Translucent.NoTitleBar" />`
  if (!android.includes(activity)) android = android.replace('</application>', `    ${activity}\n    </application>`)
}
const seen = '<queries><package android:name="com.tencent.mm" /></queries>'
if (!android.includes(seen)) android = android.replace('</manifest>', `    ${seen}\n</manifest>`)
writeFileSync(manifest, android)
