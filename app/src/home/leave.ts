import { toast } from '@/platform/feedback'
import { readCredential, saveCredential } from '@/platform/phone/credentials'
import { clearCache } from '@/platform/phone/device'
import { relaunch } from '@/platform/stack'
import { storage } from '@/platform/storage'

/** Forgets the sign-in. What the sign-in form remembers stays. */
export async function signOut() {
  const account = storage.get('account')
  const pass = storage.get('pass')
  const passData = await readCredential('passData')
  await storage.clear()
  storage.set('account', account)
  storage.set('pass', pass)
  if (passData) await saveCredential('passData', passData)
  void clearCache().then(() => toast('退出成功!'))
  relaunch('/pages/login/login')
}
