// Finds lines of text in the map that says of each point how likely it belongs to one.

/** A line's middle, its size, and by how much it is turned. */
export interface TextLine {
  x: number
  y: number
  width: number
  height: number
  angle: number
}

const likely = 0.3
/** A line as a whole must be surer than its parts. */
const sure = 0.5
const smallest = 4

export function linesIn(map: ArrayLike<number>, columns: number, rows: number): TextLine[] {
  const seen = new Uint8Array(columns * rows)
  const lines: TextLine[] = []
  for (let start = 0; start < seen.length; start++) {
    if (seen[start] || map[start]! < likely) continue
    const points = [start]
    seen[start] = 1
    // It grows while it is gone through.
    for (const point of points) {
      const x = point % columns
      const beside = [x > 0 ? point - 1 : -1, x < columns - 1 ? point + 1 : -1, point - columns, point + columns]
      for (const next of beside) {
        if (next < 0 || next >= seen.length || seen[next] || map[next]! < likely) continue
        seen[next] = 1
        points.push(next)
      }
    }
    const certainty = points.reduce((sum, point) => sum + map[point]!, 0) / points.length
    const line = boxOf(points, columns)
    if (certainty >= sure && Math.min(line.width, line.height) >= smallest) lines.push(grown(line))
  }
  return lines
}

/** The box along the direction in which the points are spread most. */
function boxOf(points: number[], columns: number): TextLine {
  const mean = (of: (point: number) => number) => points.reduce((sum, point) => sum + of(point), 0) / points.length
  const x = mean(point => point % columns)
  const y = mean(point => Math.floor(point / columns))
  const from = (point: number) => [(point % columns) - x, Math.floor(point / columns) - y] as const
  const spread = (a: 0 | 1, b: 0 | 1) => mean(point => from(point)[a] * from(point)[b])
  const angle = Math.atan2(2 * spread(0, 1), spread(0, 0) - spread(1, 1)) / 2
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  let [left, right, top, bottom] = [0, 0, 0, 0]
  for (const point of points) {
    const [dx, dy] = from(point)
    const along = dx * cos + dy * sin
    const across = dy * cos - dx * sin
    left = Math.min(left, along)
    right = Math.max(right, along)
    top = Math.min(top, across)
    bottom = Math.max(bottom, across)
  }
  const [along, across] = [(left + right) / 2, (top + bottom) / 2]
  return { x: x + along * cos - across * sin, y: y + along * sin + across * cos, width: right - left + 1, height: bottom - top + 1, angle }
}

/** The map shows the core of each line only. */
function grown({ width, height, ...line }: TextLine): TextLine {
  const margin = (1.5 * width * height) / (width + height)
  return { ...line, width: width + margin, height: height + margin }
}
