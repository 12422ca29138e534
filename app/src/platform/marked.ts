// Marks the field that a message speaks of, so that nobody has to look for it.

/** What a message or a placeholder is about: "请输入正确的手机号" and "手机号：" are both about "手机号". */
const topic = (text: string) => text.replace(/请|先|重新|输入|填写|选择|设置|点击|不?正确的?|不能为空|已存在|有误|[\s:：*.。!！]/g, '')

/** Which of the fields, each with its label and its placeholder, a message is about. */
export function fieldOf(message: string, fields: string[][]): number {
  const subject = topic(message)
  let bestField = -1
  let best = 0
  fields.forEach((names, field) => {
    for (const name of names.flatMap(text => text.split(/[，,、/]/)).map(topic)) {
      const common = name && subject.includes(name) ? name : subject && name.includes(subject) ? subject : ''
      // Of two fields that are named, the one that comes first in the message is wrong.
      const weight = common.length - subject.indexOf(common) / 100
      if (common.length < 2 || weight <= best) continue
      best = weight
      bestField = field
    }
  })
  return bestField
}

export function markField(message: string) {
  for (const before of document.querySelectorAll('[data-marked]')) before.removeAttribute('data-marked')
  if (message.includes('成功')) return
  const place = [...document.querySelectorAll<HTMLElement>('.screen, .van-popup:not(.van-toast)')].filter(one => one.offsetHeight).at(-1)
  if (!place) return
  const fields = [...place.querySelectorAll<HTMLElement>('.van-field, .box, [data-field]')].filter(
    field =>
      field.offsetHeight && !field.closest('.van-search') && (field.matches('.van-cell--clickable') || !field.querySelector('[readonly]')),
  )
  const input = (field: Element) => (field.matches('.box') ? field : field.querySelector('input, textarea')) as HTMLInputElement | null
  const isEmpty = (field: Element) => input(field)?.value === ''
  const asks = /^请(输入(?!正确)|填写)|不能为空/.test(message)
  // Of several with one name, that which is empty.
  if (asks) fields.sort((one, other) => Number(isEmpty(other)) - Number(isEmpty(one)))
  const named = fieldOf(
    message,
    fields.map(field => [
      field.dataset.field ?? '',
      field.querySelector('.van-field__label')?.textContent ?? '',
      input(field)?.placeholder ?? '',
    ]),
  )
  const field = fields[named] ?? (asks ? fields.find(isEmpty) : undefined)
  if (!field) return
  field.dataset.marked = ''
  field.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  for (const event of ['input', 'click']) field.addEventListener(event, () => field.removeAttribute('data-marked'), { once: true })
}
