/** Items under another one. */
export const NESTED_INDENT = 26
const DEPTH_INDENT = 16
/** Deeper folders stand no further in: there is no room. */
const MAX_DEPTH = 3

export function folderIndent(depth: number, base = NESTED_INDENT): number {
  return base + Math.min(depth, MAX_DEPTH) * DEPTH_INDENT
}
