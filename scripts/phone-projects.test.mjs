import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { edition } from '@velmora/contract/edition'
import { Window } from 'happy-dom'
import { expect, onTestFinished, test } from 'vitest'
import { writeProjects } from './phone-projects.mjs'

const { DOMParser } = new Window()

function parse(file) {
  const xml = new DOMParser().parseFromString(readFileSync(file, 'utf8'), 'application/xml')
  expect(xml.querySelector('parsererror')?.textContent, file).toBeUndefined()
  return xml
}

/** The values of a property list, each without the marks around it. */
const valuesOf = list =>
  Object.fromEntries(
    [...parse(list).querySelectorAll('plist > dict > key')].map(key => [key.textContent, key.nextElementSibling.textContent.trim()]),
  )

/** The rights that a manifest asks for, and those that it takes away. */
function rightsOf(manifest) {
  const rights = [...parse(manifest).querySelectorAll('uses-permission')]
  const names = wanted =>
    rights.filter(right => (right.getAttribute('tools:node') !== 'remove') === wanted).map(right => right.getAttribute('android:name'))
  return { asked: names(true), removed: names(false) }
}

const contents = folder =>
  readdirSync(folder, { recursive: true })
    .map(name => join(folder, name))
    .filter(file => statSync(file).isFile())
    .map(file => [file, readFileSync(file, 'base64')])

// The tools that write the projects come from the registry. The phones' own kits, which compile them, are not asked.
const offline = spawnSync('npm', ['ping']).status !== 0

test.skipIf(offline)('writes projects that phones take, and changes nothing when it runs again', { timeout: 300_000 }, () => {
  mkdirSync('app/dist', { recursive: true })
  const app = mkdtempSync('app/dist/projects-')
  onTestFinished(() => rmSync(app, { recursive: true }))
  cpSync('app/package.json', join(app, 'package.json'))
  const config = JSON.parse(readFileSync('app/capacitor.config.json', 'utf8'))
  config.plugins.CapacitorWechat = { appId: 'wx1', universalLink: 'https://shop.example/app/' }
  writeFileSync(join(app, 'capacitor.config.json'), JSON.stringify(config))
  mkdirSync(join(app, 'dist/phone'), { recursive: true })
  writeFileSync(join(app, 'dist/phone/index.html'), '')
  writeProjects(app)

  const android = join(app, 'android')
  const main = join(android, 'app/src/main')
  expect(readFileSync(join(android, 'variables.gradle'), 'utf8')).toContain('minSdkVersion = 26\n')
  const { version, version_code } = edition
  expect(readFileSync(join(android, 'app/build.gradle'), 'utf8')).toMatch(
    new RegExp(`versionCode ${version_code}\\n.*versionName "${version}"\\n`),
  )
  const own = rightsOf(join(main, 'AndroidManifest.xml'))
  const plugins = [...readFileSync(join(android, 'capacitor.settings.gradle'), 'utf8').matchAll(/File\('(.*)'\)/g)]
  // One that asks for nothing may have none.
  const manifests = plugins.map(([, folder]) => join(android, folder, 'src/main/AndroidManifest.xml')).filter(file => existsSync(file))
  const asked = manifests.flatMap(manifest => rightsOf(manifest).asked).concat(own.asked)
  // Whoever finds one more here, since a plug-in asks for it: does the app do what it is for?
  expect([...new Set(asked)].filter(right => !own.removed.includes(right)).sort()).toEqual([
    '${applicationId}.permission.JPUSH_MESSAGE',
    'android.permission.ACCESS_COARSE_LOCATION',
    'android.permission.ACCESS_FINE_LOCATION',
    'android.permission.ACCESS_NETWORK_STATE',
    'android.permission.BLUETOOTH',
    'android.permission.BLUETOOTH_ADMIN',
    'android.permission.BLUETOOTH_CONNECT',
    'android.permission.BLUETOOTH_SCAN',
    'android.permission.INTERNET',
    'android.permission.POST_NOTIFICATIONS',
    'android.permission.VIBRATE',
    'com.hihonor.android.launcher.permission.CHANGE_BADGE',
    'com.huawei.android.launcher.permission.CHANGE_BADGE',
    'com.vivo.notification.permission.BADGE_ICON',
  ])
  const activities = [...parse(join(main, 'AndroidManifest.xml')).querySelectorAll('application > activity')]
  for (const activity of activities)
    readFileSync(join(main, 'java/app/velmora/shop', ...`${activity.getAttribute('android:name')}.java`.slice(1).split(/\.(?!java)/)))
  expect(activities).toHaveLength(3)
  const [icon] = parse(join(main, 'res/values/styles.xml')).querySelectorAll('[name=windowSplashScreenAnimatedIcon]')
  expect(icon.textContent).toBe('@drawable/splash')

  const ios = join(app, 'ios/App')
  expect(valuesOf(join(ios, 'App/Info.plist'))).toMatchObject({
    CFBundleDevelopmentRegion: 'zh-Hans',
    CFBundleLocalizations: 'zh-Hans',
    NSCameraUsageDescription: '用于扫描条码、付款码、车牌和拍摄照片',
    CFBundleURLTypes: 'CFBundleURLSchemeswx1',
  })
  expect(valuesOf(join(ios, 'App/App.entitlements'))).toEqual({
    'aps-environment': 'development',
    'com.apple.developer.associated-domains': 'applinks:shop.example',
  })
  const project = readFileSync(join(ios, 'App.xcodeproj/project.pbxproj'), 'utf8')
  expect(project).toContain('/* PrivacyInfo.xcprivacy in Resources */,')
  expect(valuesOf(join(ios, 'App/PrivacyInfo.xcprivacy')).NSPrivacyAccessedAPITypes).toMatch(
    /CategoryFileTimestamp[^]*CategoryUserDefaults/,
  )
  const settings = project.match(/buildSettings = {[^}]*PRODUCT_BUNDLE_IDENTIFIER[^}]*}/g)
  expect(settings).toHaveLength(2)
  for (const target of settings)
    for (const setting of [
      'CODE_SIGN_ENTITLEMENTS = App/App.entitlements',
      `MARKETING_VERSION = ${version}`,
      `CURRENT_PROJECT_VERSION = ${version_code}`,
    ])
      expect(target).toContain(`\t${setting};\n`)
  // The oldest on which the app runs.
  expect(new Set(project.match(/IPHONEOS_DEPLOYMENT_TARGET.*/g))).toEqual(new Set(['IPHONEOS_DEPLOYMENT_TARGET = 15.4;']))
  const [delegate, ...after] = readFileSync(join(ios, 'App/AppDelegate.swift'), 'utf8').split('\n}\n')
  expect(delegate).toMatch(/didRegisterForRemoteNotifications[^]*didFailToRegisterForRemoteNotifications/)
  expect(after).toEqual([''])

  const written = contents(app)
  // None of Capacitor's own is left. The width stands at the same place in every PNG.
  const pictures = written.filter(([file]) => file.endsWith('.png'))
  expect(Object.fromEntries(pictures.map(([file, content]) => [basename(file), Buffer.from(content, 'base64').readUInt32BE(16)]))).toEqual({
    'ic_launcher_foreground.png': 432,
    'splash.png': 1152,
    'AppIcon-512@2x.png': 1024,
    'splash-2732x2732.png': 2732,
    'splash-2732x2732-1.png': 2732,
    'splash-2732x2732-2.png': 2732,
  })

  writeProjects(app)
  expect(contents(app)).toEqual(written)
})
