/** What was typed on the calculator, and what it comes to. */
interface Sum {
  num: string
  total: string
}

export const emptySum: Sum = { num: '0', total: '0' }
export const erase = '删除'

/** The sum after one more key. While it ends in an operator, it comes to what it did before. */
export function press({ num, total }: Sum, key: string): Sum {
  const typed = key === 'C' ? '0' : key === erase ? num.slice(0, -1) || '0' : type(num, key)
  if (typed === '0') return emptySum
  return { num: typed, total: /[×÷+一]$/.test(typed) ? total : asTotal(valueOf(typed)) }
}

function type(num: string, key: string): string {
  /** The number that is being typed; nothing after an operator. */
  const last = /[\d.]*$/.exec(num)![0]
  if ('×÷+一'.includes(key)) {
    // There is nothing to reckon with yet.
    if (last === num && !Number(num)) return num
    return last ? num + key : num.slice(0, -1) + key
  }
  if (key === '.') return last && !last.includes('.') ? num + key : num
  return last === '0' ? num.slice(0, -1) + key : num + key
}

function valueOf(num: string): number {
  const product = (term: string) =>
    term.split(/(?=[×÷])/).reduce((value, part) => {
      if (part.startsWith('×')) return value * Number(part.slice(1))
      return part.startsWith('÷') ? value / Number(part.slice(1)) : Number(part)
    }, 0)
  return num.split(/(?=[+一])/).reduce((value, term) => {
    if (term.startsWith('+')) return value + product(term.slice(1))
    return term.startsWith('一') ? value - product(term.slice(1)) : product(term)
  }, 0)
}

/** What was divided by nothing is no amount. */
const asTotal = (value: number) => (Number.isFinite(value) ? value.toFixed(2) : '--')
