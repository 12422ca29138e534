// The back button of the browser and of the phone closes what lies above the screen, else it goes back one screen. On the first screen it leaves the app.
import { App } from '@capacitor/app'
import { Capacitor } from '@capacitor/core'
import { userActs } from './feedback'
import { back, onStackChange, openLink, screens } from './stack'
import { storage } from './storage'
import { dismiss, topPopup } from './topPopup'

/** How far the browser's history stands above its first entry; it follows the number of screens. */
let position = 0
/** A step back in the history has been asked for and has not happened yet. */
let moving = false
/** The address that was asked for last: after a reload its screen opens again. */
let address = ''

const height = () => Math.max(screens.length - 1, 0)

/** Makes the browser's history as high as the stack of screens. */
function matchStack() {
  if (moving) return
  if (position > height()) {
    moving = true
    history.go(height() - position)
  }
  while (!moving && position < height()) history.pushState({ position: ++position }, '', address)
}

function goBack(steps = 1) {
  userActs()
  back(steps)
}

/** An address such as /#/pages/tabbar/home/stock/warehousing opens that screen, for whoever has signed in. */
export function openAddress() {
  address = location.hash
  if (storage.get('user_token') && address.startsWith('#/')) openLink(address.slice(1))
}

export function followHistory() {
  if (Capacitor.isNativePlatform()) {
    void App.addListener('backButton', () => {
      if (dismiss(topPopup())) return
      if (screens.length > 1) goBack()
      else void App.exitApp()
    })
    return
  }
  // After a reload the entries of before are still there.
  position = history.state?.position ?? 0
  history.replaceState({ position }, '')
  window.addEventListener('popstate', event => {
    // Only an address that was typed has no state yet.
    if (!event.state) {
      history.replaceState({ position: ++position }, '')
      openAddress()
      return matchStack()
    }
    position = event.state.position
    if (moving) {
      moving = false
      return matchStack()
    }
    // Looked up at once: one that closes by itself at this event has used it up, too.
    const popup = topPopup()
    // What the screen asks before it is left would be closed by the event that brought it.
    setTimeout(() => {
      if (position < height() && !dismiss(popup)) goBack(height() - position)
      matchStack()
    })
  })
  onStackChange(matchStack)
}
