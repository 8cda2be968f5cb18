import { type RefObject, type UIEvent, useEffect, useLayoutEffect, useRef } from 'react'

/** Within this distance of its end, an area counts as scrolled there. */
const PINNED_PX = 48

/**
 * Keeps an area at its end through each drawing, unless the user has scrolled up; another `pinKey` takes them to the
 * end again. Answers the area's scroll handler.
 */
export function useStickToBottom(area: RefObject<HTMLElement | null>, pinKey: string): (event: UIEvent) => void {
  const place = useRef({ pinKey, pinned: true, top: 0 })
  useLayoutEffect(() => {
    if (!area.current || !(place.current.pinned || place.current.pinKey !== pinKey)) return
    area.current.scrollTop = area.current.scrollHeight
    place.current = { pinKey, pinned: true, top: area.current.scrollTop }
  })
  // A question that grows in the box below must not cover the last answer.
  useEffect(() => {
    const element = area.current
    if (!element) return
    const observer = new ResizeObserver(() => place.current.pinned && element.scrollTo(0, element.scrollHeight))
    observer.observe(element)
    return () => observer.disconnect()
  }, [area])
  return ({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
    const { pinned, top } = place.current
    // The event of our own scrolling may come when more text is there already.
    const stays = scrollHeight - scrollTop - clientHeight <= PINNED_PX || (pinned && scrollTop >= top)
    place.current = { ...place.current, pinned: stays, top: scrollTop }
  }
}
