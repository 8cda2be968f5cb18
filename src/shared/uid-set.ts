/**
 * Message numbers as servers list them: ascending ranges without overlaps. They are never spelled out,
 * since "1:*" of a full folder is one range and a hundred thousand numbers.
 */
export type UidSet = readonly UidRange[]
type UidRange = readonly [first: number, last: number]

const MAX_UID = 0xffff_ffff

/** Reads a sequence set such as "1:5,9"; what isn't a number is left out. */
export function parseUidSet(text: string): UidSet {
  return uniteUids(
    text.split(',').flatMap((part): UidRange[] => {
      const ends = part.split(':').map(Number)
      const first = Math.min(...ends)
      const last = Math.max(...ends)
      const valid = ends.length <= 2 && Number.isInteger(first) && Number.isInteger(last) && first > 0
      return valid && last <= MAX_UID ? [[first, last]] : []
    })
  )
}

/** Writes numbers as short as they can be named in a command. */
export function formatUids(uids: readonly number[]): string {
  const ranges = uniteUids(uids.map((uid) => [uid, uid]))
  return ranges.map(([first, last]) => (first === last ? `${first}` : `${first}:${last}`)).join(',')
}

/** Puts ranges in order and joins those that meet. */
export function uniteUids(ranges: readonly UidRange[]): UidSet {
  const united: [number, number][] = []
  for (const [first, last] of ranges.toSorted((a, b) => a[0] - b[0])) {
    const previous = united.at(-1)
    if (previous && first <= previous[1] + 1) previous[1] = Math.max(previous[1], last)
    else united.push([first, last])
  }
  return united
}

export function holdsUid(set: UidSet, uid: number): boolean {
  // By halves: a whole folder's messages are looked up in a whole folder's ranges.
  let low = 0
  let high = set.length
  while (low < high) {
    const middle = (low + high) >>> 1
    const [first = 0, last = 0] = set[middle] ?? []
    if (uid < first) high = middle
    else if (uid > last) low = middle + 1
    else return true
  }
  return false
}

/** How many of the numbers lie from `lowest` to `highest`. */
export function countUids(set: UidSet, lowest = 1, highest = MAX_UID): number {
  return set.reduce((sum, [first, last]) => sum + Math.max(0, Math.min(last, highest) - Math.max(first, lowest) + 1), 0)
}

/** The highest `count` numbers up to `limit`, ascending. */
export function newestUids(set: UidSet, count: number, limit = MAX_UID): number[] {
  const uids: number[] = []
  for (const [first, last] of set.toReversed()) {
    for (let uid = Math.min(last, limit); uid >= first; uid--) {
      if (uids.length === count) return uids.reverse()
      uids.push(uid)
    }
  }
  return uids.reverse()
}

/** The lowest `count` numbers above `limit`, ascending. */
export function oldestUids(set: UidSet, count: number, limit: number): number[] {
  const uids: number[] = []
  for (const [first, last] of set) {
    for (let uid = Math.max(first, limit + 1); uid <= last; uid++) {
      if (uids.length === count) return uids
      uids.push(uid)
    }
  }
  return uids
}
