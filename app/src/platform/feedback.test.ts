import { expect, test, vi } from 'vitest'
import { toast } from './feedback'
import { open, relaunch } from './stack'

const shown = () => [...document.querySelectorAll<HTMLElement>('.van-toast')].some(({ style }) => style.display !== 'none')

test('a message that is said again stands as long as a new one', async () => {
  vi.useFakeTimers()
  relaunch('/pages/login/login')
  toast('请输入姓名')
  await vi.advanceTimersByTimeAsync(1900)
  toast('请输入姓名')
  await vi.advanceTimersByTimeAsync(1900)
  expect(shown()).toBe(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown()).toBe(false)
  vi.useRealTimers()
})

test('a message ends with the screen that the user leaves, and goes along where the screen goes by itself', async () => {
  relaunch('/pages/login/login')
  toast('保存成功')
  await vi.waitFor(() => expect(shown()).toBe(true))
  open('/pages/login/forget')
  await new Promise(resolve => setTimeout(resolve))
  expect(shown()).toBe(true)

  toast('请输入姓名')
  document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  open('/pages/login/register')
  await vi.waitFor(() => expect(shown()).toBe(false))
})
