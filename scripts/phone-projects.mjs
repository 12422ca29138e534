// Makes the Android and iOS projects that Capacitor writes this app's own. Each step may run again on what it has written.
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** Runs a tool that is no part of the project, since it needs a newer Node.js. Answers what it prints. */
function run(tool, command, options) {
  const npx = ['--prefer-offline', '--loglevel=error', '-y', '-p', 'node@22', '-p', tool, '--', ...command]
  const { status, stdout } = spawnSync('npx', npx, { ...options, stdio: ['pipe', 'pipe', 'inherit'], maxBuffer: 2 ** 26 })
  if (status === 0) return stdout
  process.stderr.write(stdout ?? '')
  process.exit(1)
}

const edit = (file, change) => writeFileSync(file, change(readFileSync(file, 'utf8')))

/** What the app calls itself: a store takes nothing twice under one number. */
const [, version, build] = readFileSync(new URL('../contract/src/edition.ts', import.meta.url), 'utf8').match(
  /version: '(.*)', version_code: (\d+)/,
)

const icon = readFileSync(new URL('../app/public/static/logo/icon.svg', import.meta.url), 'utf8')
const [ground] = icon.match(/#\w+/)
/** Behind the splash, as behind the page that follows it. */
const paper = '#f5f3f0'

/** The icon in the middle of a square that is so many times as wide. */
function draw(pixels, times, colour, ...files) {
  const middle = icon.replace('<svg', `<svg x="${(times - 1) / 2}" y="${(times - 1) / 2}" width="1" height="1"`)
  const input = `<svg xmlns="http://www.w3.org/2000/svg" width="${pixels}" height="${pixels}" viewBox="0 0 ${times} ${times}">${middle}</svg>`
  const picture = run('sharp-cli@6.1.0', ['sharp', 'flatten', colour], { input })
  for (const file of files) {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, picture)
  }
}

const unused = 'tools:node="remove"'
const rights = {
  // The phone's whereabouts are for the place where employees clock in: a search for printers does not ask for them.
  'android.permission.BLUETOOTH_SCAN': 'android:usesPermissionFlags="neverForLocation"',
  'android.permission.ACCESS_COARSE_LOCATION': '',
  'android.permission.ACCESS_FINE_LOCATION': '',
  // The push plug-in asks for these: for statistics, and for phone makers' own push services, which it does not use.
  '${applicationId}.permission.MIPUSH_RECEIVE': unused,
  'android.permission.ACCESS_BACKGROUND_LOCATION': unused,
  'android.permission.ACCESS_WIFI_STATE': unused,
  'android.permission.GET_TASKS': unused,
  'android.permission.READ_EXTERNAL_STORAGE': unused,
  'android.permission.READ_PHONE_STATE': unused,
  'android.permission.WRITE_EXTERNAL_STORAGE': unused,
  'com.coloros.mcs.permission.RECIEVE_MCS_MESSAGE': unused,
  'com.heytap.mcs.permission.RECIEVE_MCS_MESSAGE': unused,
}

/** Through these two WeChat answers, from this place. */
function hearWechat(main, { appId }) {
  const folder = join(main, 'java', ...appId.split('.'), 'wxapi')
  mkdirSync(folder, { recursive: true })
  const activities = ['WXEntryActivity', 'WXPayEntryActivity'].map(name => {
    const base = 'ee.forgr.plugin.capacitor_wechat.WechatResponseActivity'
    writeFileSync(join(folder, `${name}.java`), `package ${appId}.wxapi;\n\npublic class ${name} extends ${base} {}\n`)
    const terms = `android:exported="true" android:launchMode="singleTask" android:taskAffinity="${appId}"`
    return `        <activity android:name=".wxapi.${name}" ${terms} android:theme="@android:style/Theme.Translucent.NoTitleBar"/>\n`
  })
  const seen = '    <queries><package android:name="com.tencent.mm"/></queries>\n'
  edit(join(main, 'AndroidManifest.xml'), text =>
    text.includes('.wxapi.') ? text : text.replace(/ *<\/application>/, `${activities.join('')}$&`).replace('</manifest>', `${seen}$&`),
  )
}

function finishAndroid(project, config) {
  // The scanner needs Android 8.
  edit(join(project, 'variables.gradle'), text => text.replace(/minSdkVersion = 2[0-5]\b/, 'minSdkVersion = 26'))

  edit(join(project, 'app/build.gradle'), text =>
    text.replace(/versionCode \d+/, `versionCode ${build}`).replace(/versionName ".*"/, `versionName "${version}"`),
  )

  const main = join(project, 'app/src/main')
  hearWechat(main, config)
  const lines = Object.entries(rights).map(([name, terms]) => `    <uses-permission android:name="${name}" ${terms}/>\n`)
  edit(join(main, 'AndroidManifest.xml'), text =>
    text
      // Else a till's sign-in goes into the clerk's own cloud, and on to his next phone.
      .replace('android:allowBackup="true"', 'android:allowBackup="false"')
      .replace(/<manifest(?![^>]*xmlns:tools)/, '$& xmlns:tools="http://schemas.android.com/tools"')
      .replace(/ *<uses-permission\s[^>]*android:name="(.*?)"[^>]*>\n/g, (line, name) => (name in rights ? '' : line))
      .replace('</manifest>', `${lines.join('')}$&`),
  )

  // From Android 8 on one picture does for every screen: the phone makes it smaller, and cuts the icon from its middle two thirds.
  const pictures = join(main, 'res')
  for (const name of readdirSync(pictures))
    if (/^(mipmap-x*[mh]dpi|drawable-(land|port)-.*)$/.test(name)) rmSync(join(pictures, name), { recursive: true })
  rmSync(join(pictures, 'drawable/splash.png'), { force: true })
  draw(432, 1.5, ground, join(pictures, 'mipmap-xxxhdpi/ic_launcher_foreground.png'))
  draw(1152, 3, paper, join(pictures, 'drawable-xxxhdpi/splash.png'))
  edit(join(pictures, 'values/ic_launcher_background.xml'), text => text.replace(/#\w+/, ground))
  edit(join(pictures, 'values/styles.xml'), text =>
    text.replace(
      '<item name="android:background">@drawable/splash</item>',
      `<item name="windowSplashScreenBackground">${paper}</item>
        <item name="windowSplashScreenAnimatedIcon">@drawable/splash</item>`,
    ),
  )
}

/** Adds to a property list what it does not have yet. */
const addTo = (file, values) =>
  edit(file, text => {
    const missing = Object.entries(values).filter(([key]) => !text.includes(`<key>${key}</key>`))
    return text.replace(/<\/dict>\s*<\/plist>/, missing.map(([key, value]) => `\t<key>${key}</key>\n\t${value}\n`).join('') + '$&')
  })

const noRights = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
</dict>
</plist>
`

/** Apple refuses an app that does not say why it asks for these: the plug-ins for files and for WeChat do, and bring no manifest of their own. */
const privacy = `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
	<key>NSPrivacyTracking</key>
	<false/>
	<key>NSPrivacyAccessedAPITypes</key>
	<array>${Object.entries({ FileTimestamp: 'C617.1', UserDefaults: 'CA92.1' })
    .map(
      ([what, reason]) => `
		<dict>
			<key>NSPrivacyAccessedAPIType</key>
			<string>NSPrivacyAccessedAPICategory${what}</string>
			<key>NSPrivacyAccessedAPITypeReasons</key>
			<array>
				<string>${reason}</string>
			</array>
		</dict>`,
    )
    .join('')}
	</array>
</dict>
</plist>
`

/** Xcode packs a file once four lines name it: those of `config.xml`, with ids of their own. */
const withPrivacy = text =>
  text.includes('PrivacyInfo')
    ? text
    : text.replace(
        /^.*config\.xml.*\n/gm,
        line => line + line.replaceAll('config.xml', 'PrivacyInfo.xcprivacy').replace(/\b2FAD(?=976[23])/g, 'AFAD'),
      )

/** By these the push plug-in hears what Apple's push service calls this phone. */
const registered = `
    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
`

function finishIos(project, config) {
  const main = join(project, 'App')
  const info = join(main, 'Info.plist')
  // The system's own words, such as those of the camera, are in the app's language.
  edit(info, text => text.replace(/(<key>CFBundleDevelopmentRegion<\/key>\s*<string>)en</, '$1zh-Hans<'))
  addTo(info, {
    CFBundleLocalizations: '<array>\n\t\t<string>zh-Hans</string>\n\t</array>',
    // iOS ends an app that opens the camera or Bluetooth without having said why.
    NSCameraUsageDescription: '<string>用于扫描条码、付款码、车牌和拍摄照片</string>',
    NSPhotoLibraryUsageDescription: '<string>用于选择要上传的图片</string>',
    NSPhotoLibraryAddUsageDescription: '<string>用于保存海报</string>',
    NSLocationWhenInUseUsageDescription: '<string>用于设置员工打卡位置</string>',
    NSBluetoothAlwaysUsageDescription: '<string>用于连接小票打印机</string>',
  })

  // WeChat comes back by the app's id there, and by a link that iOS knows to be this app's.
  const { appId, universalLink } = config.plugins.CapacitorWechat
  const list = (...texts) => `<array>${texts.map(text => `<string>${text}</string>`).join('')}</array>`
  if (appId)
    addTo(info, {
      LSApplicationQueriesSchemes: list('weixin', 'weixinULAPI', 'weixinURLParamsAPI'),
      CFBundleURLTypes: `<array><dict><key>CFBundleURLSchemes</key>${list(appId)}</dict></array>`,
    })

  const entitlements = join(main, 'App.entitlements')
  if (!existsSync(entitlements)) writeFileSync(entitlements, noRights)
  // Xcode makes it "production" in what it sends to the App Store.
  addTo(entitlements, { 'aps-environment': '<string>development</string>' })
  if (universalLink) addTo(entitlements, { 'com.apple.developer.associated-domains': list(`applinks:${new URL(universalLink).host}`) })
  writeFileSync(join(main, 'PrivacyInfo.xcprivacy'), privacy)
  edit(join(project, 'App.xcodeproj/project.pbxproj'), text =>
    withPrivacy(
      text.includes('CODE_SIGN_ENTITLEMENTS')
        ? text
        : text.replace(/^(\t+)CODE_SIGN_STYLE = /gm, '$1CODE_SIGN_ENTITLEMENTS = App/App.entitlements;\n$&'),
    )
      .replaceAll('IPHONEOS_DEPLOYMENT_TARGET = 15.0;', 'IPHONEOS_DEPLOYMENT_TARGET = 15.4;')
      .replace(/MARKETING_VERSION = .*;/g, `MARKETING_VERSION = ${version};`)
      .replace(/CURRENT_PROJECT_VERSION = .*;/g, `CURRENT_PROJECT_VERSION = ${build};`),
  )
  edit(join(main, 'AppDelegate.swift'), text =>
    text.includes('didRegisterForRemoteNotificationsWithDeviceToken') ? text : text.replace(/}\s*$/, `${registered}}\n`),
  )

  const pictures = join(main, 'Assets.xcassets')
  draw(1024, 1, ground, join(pictures, 'AppIcon.appiconset/AppIcon-512@2x.png'))
  draw(2732, 9, paper, ...['', '-1', '-2'].map(copy => join(pictures, `Splash.imageset/splash-2732x2732${copy}.png`)))
}

export function writeProjects(app) {
  for (const platform of ['android', 'ios'])
    run('@capacitor/cli@8.6.3', ['cap', existsSync(join(app, platform)) ? 'sync' : 'add', platform], { cwd: app })
  const config = JSON.parse(readFileSync(join(app, 'capacitor.config.json'), 'utf8'))
  finishAndroid(join(app, 'android'), config)
  finishIos(join(app, 'ios/App'), config)
}
