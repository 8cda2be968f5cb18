import type { Bridge } from '../../bridge/bridge.ts'

/** Marks the document while the window fills the screen. */
export function trackFullScreen(desktop: Bridge['system']['desktop']): () => void {
  if (!desktop) return () => {}
  const { documentElement } = document
  const mark = (fullScreen: boolean) => documentElement.toggleAttribute('data-full-screen', fullScreen)
  let told = false
  const stop = desktop.onFullScreenChange((fullScreen) => {
    told = true
    mark(fullScreen)
  })
  desktop.isFullScreen().then(
    (fullScreen) => {
      // A change that came meanwhile is newer than this answer.
      if (!told) mark(fullScreen)
    },
    () => {
      // The next change tells.
    }
  )
  return () => {
    stop()
    mark(false)
  }
}
