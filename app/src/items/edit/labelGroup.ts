// A label group while it is edited: questions, each with its labels and the one being typed.
import type { LabelTitleForm, ProductLabelGroup } from '@velmora/contract/items/labels'

export interface LabelBlock {
  title: string
  labels: { name: string; price: string }[]
  inputTitle: string
  inputPrice: string
}

export const emptyBlock = (): LabelBlock => ({ title: '', labels: [], inputTitle: '', inputPrice: '' })

export function blocksOf(group?: ProductLabelGroup): LabelBlock[] {
  return (
    group?.titles.map(({ title, labels }) => ({ ...emptyBlock(), title, labels: labels.map(({ name, price }) => ({ name, price })) })) ?? [
      emptyBlock(),
    ]
  )
}

/** Takes in the label that is being typed; the answer is whether there was one. */
export function addLabel(block: LabelBlock): boolean {
  const name = block.inputTitle.trim()
  if (!name) return false
  block.labels.push({ name, price: block.inputPrice || '0' })
  block.inputTitle = block.inputPrice = ''
  return true
}

/** What is saved of the blocks, or what the user has to mend first. */
export function titlesOf(blocks: LabelBlock[]): LabelTitleForm[] | string {
  if (!blocks.length) return '请添加标签'
  blocks.forEach(addLabel)
  const filled = blocks.filter(block => block.labels.length)
  if (filled.some(block => !block.title.trim())) return '请输入标签标题名'
  return filled.length ? filled.map(({ title, labels }) => ({ title, labels })) : '请检查标签信息是否完整'
}

/** What a label costs, for its chip; nothing when it is free. */
export const labelPrice = (price: string) => (Number(price) ? `${price}元` : '')
