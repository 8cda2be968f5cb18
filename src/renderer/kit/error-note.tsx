import { useEffect, useRef } from 'react'
import { errorNote } from './styles.ts'

/** Why a form couldn't go on. A server's own words may be in it, so it is text and nothing else. */
export function ErrorNote({ error }: { readonly error: string | null }) {
  const note = useRef<HTMLParagraphElement>(null)
  useEffect(() => {
    // A long form may have it below its edge.
    if (error !== null) note.current?.scrollIntoView({ block: 'nearest' })
  }, [error])
  if (error === null) return null
  return (
    <p ref={note} role="alert" className={`${errorNote} scroll-my-4 select-text break-words`}>
      {error}
    </p>
  )
}
