import { type RefObject, useLayoutEffect, useState } from 'react'

/** Whether the element is at least so wide; it starts as narrow. */
export function useIsWide(element: RefObject<HTMLElement | null>, minimum: number): boolean {
  const [wide, setWide] = useState(false)
  useLayoutEffect(() => {
    const target = element.current
    if (!target) return
    const measure = () => setWide(target.clientWidth >= minimum)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(target)
    return () => observer.disconnect()
  }, [element, minimum])
  return wide
}
