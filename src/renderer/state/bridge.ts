import type { Bridge } from '../../bridge/bridge.ts'

declare global {
  /** Put there by the desktop shell before the page runs. */
  var pelliwick: Bridge | undefined
}

let bridge: Bridge | null = null
let createDemo: (() => Bridge) | null = null

/** The page's way to the main process, the same object for the life of the page. */
export function getBridge(): Bridge {
  bridge ??= globalThis.pelliwick ?? createDemo?.() ?? null
  if (!bridge) throw new Error('There is neither a desktop shell nor a demo back end.')
  return bridge
}

/**
 * Hands over what stands in for the desktop shell in a plain browser. The entry loads it before it renders,
 * so that the desktop never loads demo mail and everyone else gets an answer at once.
 */
export function provideDemoBridge(create: () => Bridge): void {
  createDemo = create
}
