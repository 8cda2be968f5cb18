/** In whole percent; a part of nothing is 0. */
export function percent(part: number, whole: number): number {
  return whole === 0 ? 0 : Math.round((part * 100) / whole)
}

/** The length of a bar in percent: whatever is there at all is long enough to be seen. */
export function barLength(part: number, whole: number, least: number): number {
  return part === 0 ? 0 : Math.max(least, percent(part, whole))
}
