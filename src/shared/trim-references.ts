import { splitMessageIds } from './mail-ids.ts'
import { MAX_MESSAGE_ID_CHARS, MAX_REFERENCES } from './mail-limits.ts'

/** The thread so far, short enough for a header: its first message, by which it is known, and the latest. */
export function trimReferences(values: readonly string[], most = MAX_REFERENCES): string[] {
  const ids = splitMessageIds(values).filter(({ length }) => length <= MAX_MESSAGE_ID_CHARS)
  return ids.length <= most ? ids : [...ids.slice(0, 1), ...ids.slice(1 - most)]
}
