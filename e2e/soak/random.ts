/** Numbers from 0 to below 1 that look random and are the same for the same seed. */
export type Random = () => number

export function createRandom(seed: number): Random {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** The item that a number from 0 to below 1 points at. */
export function itemAt<Item>(items: readonly Item[], position: number): Item | undefined {
  return items[Math.floor(position * items.length)]
}

/** A key of the table, each as often as its weight says. */
export function weighted<Key extends string>(weights: Readonly<Record<Key, number>>, random: Random): Key {
  const keys = Object.keys(weights) as Key[]
  const upTo = (count: number) => keys.slice(0, count).reduce((sum, key) => sum + weights[key], 0)
  const position = random() * upTo(keys.length)
  return keys.find((_, index) => position < upTo(index + 1)) ?? (keys[0] as Key)
}

export function shuffled<Item>(items: readonly Item[], random: Random): Item[] {
  const placed = items.map((item) => ({ item, place: random() }))
  return placed.sort((a, b) => a.place - b.place).map(({ item }) => item)
}
