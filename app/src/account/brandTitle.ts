import { onMounted, ref } from 'vue'
import { appProperties } from '@/platform/phone/device'

/** Editions under other names: the installed app's name, its title and its logo. */
const editions: Record<string, { title: string; logo: string }> = {}

/** The title and the logo of the sign-in and information screens. */
export function brandTitleMixin() {
  const titleLogo = ref('Velmora')
  const srcLogo = ref('/static/logo/logo.svg')
  onMounted(async () => {
    const edition = editions[(await appProperties()).name]
    if (!edition) return
    titleLogo.value = edition.title
    srcLogo.value = edition.logo
  })
  return { titleLogo, srcLogo }
}
