/** Chance that falls the same way in every demo shop. */
export function dice(seed: number) {
  const next = () => {
    seed = (Math.imul(seed, 1_103_515_245) + 12_345) & 0x7fff_ffff
    return seed / 0x8000_0000
  }
  const upTo = (most: number) => Math.floor(next() * most)
  return { chance: (share: number) => next() < share, upTo, oneOf: <T>(of: ArrayLike<T>) => of[upTo(of.length)]! }
}

export type Dice = ReturnType<typeof dice>
