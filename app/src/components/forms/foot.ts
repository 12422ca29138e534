import { onMounted, onUnmounted, type Ref } from 'vue'

/** For a bar that stands at a screen's foot: whatever is typed in, or pointed out, scrolls to above it. */
export function useFoot(bar: Ref<HTMLElement | null>) {
  let watch: ResizeObserver | undefined
  onMounted(() => {
    const page = bar.value!.closest<HTMLElement>('.page')
    if (!page) return
    watch = new ResizeObserver(() => {
      // One may stand within another.
      const bars = [...page.querySelectorAll<HTMLElement>('.foot, .collect')]
      page.style.scrollPaddingBottom = `${Math.max(0, ...bars.map(one => one.offsetHeight))}px`
    })
    watch.observe(bar.value!)
  })
  onUnmounted(() => watch?.disconnect())
}
