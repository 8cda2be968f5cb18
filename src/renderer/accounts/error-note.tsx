import { errorNote } from '../kit/styles.ts'

/** Why a form couldn't go on. A server's own words may be in it, so it is text and nothing else. */
export function ErrorNote({ error }: { readonly error: string | null }) {
  if (error === null) return null
  return (
    <p role="alert" className={`${errorNote} select-text break-words`}>
      {error}
    </p>
  )
}
