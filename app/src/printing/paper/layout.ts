// How text fills lines whose characters are all of one width, or of two.

/** In columns: whatever is not plain Latin takes two. */
export const widthOf = (text: string) => Array.from(text).reduce((sum, character) => sum + (character < '\x80' ? 1 : 2), 0)

/** What stays together on a line where there is room: an amount with what it is; else the amount, a word, and the mark that follows. */
const namedAmount = /(?:[^\s\d]{0,6}\d[\d.]*元?|[a-z]+|.)[、，,。:：)）]*/giu
const unit = /(?:-?[\d.]+元?|[a-z]+|.)[、，,。:：)）]*/giu

/** The lines of a text that may be this wide. */
export function wrap(text: string, columns: number, together = [namedAmount, unit]): string[] {
  return text.split('\n').flatMap(paragraph => {
    const lines = ['']
    const add = (text: string, [parts, ...smaller]: RegExp[]) => {
      for (const part of text.match(parts!) ?? []) {
        const line = lines.length - 1
        if (widthOf(lines[line]! + part) <= columns) lines[line] += part
        else if (widthOf(part) > columns && smaller.length) add(part, smaller)
        else lines.push(part.trimStart())
      }
    }
    add(paragraph, [...together, /./gu])
    return lines.map(line => line.trimEnd())
  })
}

const padEnd = (text: string, columns: number) => text + ' '.repeat(Math.max(columns - widthOf(text), 0))
const padStart = (text: string, columns: number) => ' '.repeat(Math.max(columns - widthOf(text), 0)) + text

/** A table whose first column wraps. The others stand at the right, as wide as their share or what they hold. */
export function tableLines(shares: number[], rows: string[][], columns: number): string[] {
  const figures = shares
    .slice(1)
    .map((share, place) => Math.max(Math.floor((columns * share) / 100), ...rows.map(row => widthOf(row[place + 1] ?? '') + 1)))
  const room = columns - figures.reduce((sum, width) => sum + width, 0)
  return rows.flatMap(([name = '', ...cells]) => {
    const [first = '', ...wrapped] = wrap(name, room, [unit])
    return [padEnd(first, room) + figures.map((width, place) => padStart(cells[place] ?? '', width)).join(''), ...wrapped]
  })
}
