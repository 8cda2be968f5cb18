import { type ComponentType, lazy, useState } from 'react'

/**
 * A component with files of its own, which the first screen doesn't need. They are fetched while the window is idle,
 * and it then shows at once: `lazy` alone shows nothing at first even where all is there, and what is typed into a new
 * letter meanwhile would be taken for the window's keys.
 */
export function fetchedInIdle<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let fetched: ComponentType<Props> | undefined
  const fetchIt = async () => {
    fetched = await load()
    return { default: fetched }
  }
  const Awaited = lazy(fetchIt)
  requestIdleCallback(() => {
    fetchIt().catch(() => {
      // Showing it tries again, and tells.
    })
  })
  // biome-ignore lint/correctness/noComponentHookFactories: each is made once, as the page loads.
  return function FetchedInIdle(props: Props) {
    // The same for as long as it shows, or what was typed into it would go.
    const [Shown] = useState(() => fetched ?? Awaited)
    return <Shown {...props} />
  }
}
