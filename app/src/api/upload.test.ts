import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { show } from '@/platform/testing'
import { uploadMixin } from '../api/upload'

test('whoever saves pictures waits for those that are on their way, and hears of a failure once', async () => {
  const answers: ((reply: object) => void)[] = []
  vi.stubGlobal('createImageBitmap', () => Promise.reject(new Error('no picture')))
  vi.stubGlobal('fetch', () => new Promise(resolve => answers.push(reply => resolve(new Response(JSON.stringify(reply))))))
  const list = ref<string[]>([])
  let pictures!: ReturnType<typeof uploadMixin>
  show({ setup: () => ((pictures = uploadMixin(list)), () => null) })

  const file = new File([], 'car.png')
  void pictures.select([file])
  void pictures.select([file])
  const uploaded = pictures.uploaded()
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[0]!({ code: 0, data: { src: '/a.png' } })
  answers[1]!({ code: -1, msg: '图片太大' })
  expect(await uploaded).toBe(false)
  expect(list.value).toEqual(['/a.png'])
  expect(await pictures.uploaded()).toBe(true)
})
