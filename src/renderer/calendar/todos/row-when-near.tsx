import { type ReactNode, useEffect, useRef, useState } from 'react'

/** That of a row with a title of one line. */
const ROW_HEIGHT = 53
/** Far enough for the wheel and the Tab key never to meet an empty row. */
const NEAR = { rootMargin: '800px 0px', scrollMargin: '800px 0px' }

interface RowWhenNearProps {
  /** Stands in for the row meanwhile, also for screen readers. */
  readonly title: string
  readonly atOnce: boolean
  readonly children: ReactNode
}

/** Draws a row of the table once it has come near the view: a thousand of them would take seconds. */
export function RowWhenNear({ title, atOnce, children }: RowWhenNearProps) {
  const [drawn, setDrawn] = useState(atOnce)
  const standIn = useRef<HTMLTableRowElement>(null)
  if (atOnce && !drawn) setDrawn(true)

  useEffect(() => {
    if (drawn || !standIn.current) return
    const observer = new IntersectionObserver((seen) => setDrawn(seen.some((each) => each.isIntersecting)), NEAR)
    observer.observe(standIn.current)
    return () => observer.disconnect()
  }, [drawn])

  if (drawn) return children
  return (
    <tr ref={standIn} style={{ height: ROW_HEIGHT }}>
      <td colSpan={6} aria-label={title} />
    </tr>
  )
}
