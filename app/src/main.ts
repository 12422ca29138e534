import { Capacitor } from '@capacitor/core'
import { SplashScreen } from '@capacitor/splash-screen'
import '@vant/touch-emulator'
import Decimal from 'decimal.js'
import { createApp } from 'vue'
import { addPushOpenListener, addPushReceiveListener } from './account/push'
import { followOtherWindows } from './account/signedIn'
import App from './App.vue'
import { globalComponents } from './global'
import { checkUpdate } from './home/update'
import { Toast } from './platform/feedback'
import { followHistory, openAddress } from './platform/history'
import { allMenu, mobile } from './platform/permission'
import { fitIPhone, isIPhone } from './platform/phone/iphone'
import { auora, setPushBadge } from './platform/phone/push'
import { relaunch, topScreen } from './platform/stack'
import { storage } from './platform/storage'
import { guardScreens, helpPressing, spaced } from './platform/taps'
import { geDAtay, geDAtaymTime, intervalTime, timestampToTime } from './platform/time'
import { helpTyping } from './platform/typing'
// Most begin there, so it comes with the start.
import './pages/tabbar/home/index.vue'
import { pageOf } from './platform/pageFiles'
import './theme.css'

const app = createApp(App)
const helpers = {
  $p: allMenu,
  $decimal: Decimal,
  $intervalTime: intervalTime,
  $geDAtaymTime: geDAtaymTime,
  $geDAtay: geDAtay,
  $timestampToTime: timestampToTime,
  $m: mobile,
  $toast: Toast,
}
Object.assign(app.config.globalProperties, helpers)
for (const [name, component] of Object.entries(globalComponents)) app.component(name, component)

declare module 'vue' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- the way to tell the compiler
  interface ComponentCustomProperties extends Helpers {}
}
type Helpers = typeof helpers

followHistory()
followOtherWindows()
helpTyping()
if (isIPhone()) fitIPhone()
guardScreens()
helpPressing()
void launch()

async function launch() {
  // Too old a phone: the page goes on saying what the app needs.
  if (!Array.prototype.at) return
  const signedIn = storage.get('user_token') !== ''
  if (signedIn) {
    void auora()
    addPushReceiveListener()
    addPushOpenListener()
    if (Capacitor.getPlatform() === 'android') setPushBadge().catch(() => {})
    storage.set('openAdShow', false)
  }
  const first = signedIn ? '/pages/tabbar/home/index' : '/pages/login/login'
  // Until then the page shows who we are.
  await pageOf(first).catch(() => {})
  app.mount('#app')
  relaunch(first)
  openAddress()
  if (!Capacitor.isNativePlatform()) return
  void checkUpdate()
  await limitText().catch(() => {})
  await SplashScreen.hide()
}

/** As large as the phone's owner wants his text, as long as the screens hold it. */
async function limitText() {
  const { TextZoom } = await import('@capacitor/text-zoom')
  const { value } = await TextZoom.getPreferred()
  await TextZoom.set({ value: Math.min(value, 1.15) })
}

// A part of a build that the service has replaced.
addEventListener(
  'vite:preloadError',
  spaced(() => void checkUpdate()),
)

document.addEventListener('visibilitychange', () => {
  if (document.hidden) storage.set('openAdShow', true)
  else for (const run of topScreen()?.onShow ?? []) run()
})
