import { baseURL, signInHeaders } from '@/api/http'
import { toast } from '@/platform/feedback'
import { readCredential, saveCredential } from '@/platform/phone/credentials'
import { clearCache } from '@/platform/phone/device'
import { relaunch } from '@/platform/stack'
import { storage } from '@/platform/storage'

/** Tells the service, as soon as it can be reached: the token is worth nothing then, and this phone gets no more messages. */
async function endSignIn(headers: Record<string, string>) {
  const signOutCall = () => fetch(`${baseURL}/login/out`, { method: 'POST', headers }).then(reply => reply.json())
  while (!(await signOutCall().catch(() => false))) await new Promise(resolve => setTimeout(resolve, 5000))
}

/** Forgets the sign-in. What the sign-in form remembers stays. */
export async function signOut() {
  const account = storage.get('account')
  const pass = storage.get('pass')
  const passData = await readCredential('passData')
  void endSignIn(signInHeaders())
  await storage.clear()
  storage.set('account', account)
  storage.set('pass', pass)
  if (passData) await saveCredential('passData', passData)
  void clearCache().then(() => toast('退出成功!'))
  relaunch('/pages/login/login')
}
