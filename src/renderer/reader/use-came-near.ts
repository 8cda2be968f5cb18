import { type RefObject, useLayoutEffect, useState } from 'react'

/**
 * Whether the element has been within a screen's height of the visible part of its scroll area, so that a long
 * conversation costs no more than what the user gets to see of it.
 */
export function useCameNear(element: RefObject<HTMLElement | null>): boolean {
  const [near, setNear] = useState(false)
  useLayoutEffect(() => {
    const target = element.current
    if (near || !target) return
    // What is in view from the start comes first; an observer would answer a frame too late for it.
    const { top, bottom } = target.getBoundingClientRect()
    if (top < window.innerHeight && bottom > 0) {
      setNear(true)
      return
    }
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) setNear(true)
      },
      { root: target.closest('[data-reader-scroll]'), rootMargin: '100% 0px' }
    )
    observer.observe(target)
    return () => observer.disconnect()
  }, [element, near])
  return near
}
