import { splitMessageIds } from '../../shared/mail-ids.ts'

const MAX_REFERENCES = 20

/** The longest line that a header may have. */
const MAX_MESSAGE_ID_LENGTH = 998

/** The thread so far, short enough for a header: its first message, by which it is known, and the latest. */
export function trimReferences(values: readonly string[]): readonly string[] {
  const ids = splitMessageIds(values).filter(({ length }) => length <= MAX_MESSAGE_ID_LENGTH)
  return ids.length <= MAX_REFERENCES ? ids : [...ids.slice(0, 1), ...ids.slice(1 - MAX_REFERENCES)]
}
