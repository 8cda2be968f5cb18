import type { Bridge } from '../../bridge/bridge.ts'

/** Tells the style sheet where blurring is free. Without a graphics card it takes a fifth of a second a frame. */
export async function markGraphicsCard(desktop: Bridge['system']['desktop']): Promise<void> {
  const composited = await desktop?.hasGpuCompositing().catch(() => false)
  document.documentElement.toggleAttribute('data-gpu', composited === true)
}
