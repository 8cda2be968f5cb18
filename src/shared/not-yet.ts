/**
 * What the interface has a place for but the program doesn't do yet. Menus and screens leave these out.
 * Deleting a line switches one on, and the compiler then names every place that no longer needs to ask.
 */
export const NOT_YET = ['ai-writing'] as const

export type Unbuilt = (typeof NOT_YET)[number]

export function isBuilt(feature: Unbuilt): boolean {
  return !NOT_YET.includes(feature)
}
