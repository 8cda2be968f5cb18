import { type KeyboardEvent, type MouseEvent, useRef } from 'react'
import { parseAddressList } from '../../kit/people.ts'
import { recipientToken } from './recipient-field.ts'

/** A second click within this time belongs to the first. */
const ONE_CLICK_MS = 1000

const LETTER = /^[\p{L}\p{N}"]$/u
/** What a key is called that an input method takes. */
const INPUT_METHOD = 'Process'

/**
 * Whoever clicks into a line with people means to add one. Where the click lands between the letters of an address,
 * typing would change that instead, out of sight in a line that is cut off. A later click goes where it points.
 */
export function useNextRecipient(insert: (text: string) => void) {
  /** When the field was clicked into, as long as nothing has been typed since. */
  const entered = useRef<number | null>(null)

  const separate = ({ selectionStart, value }: HTMLInputElement) => {
    if (entered.current === null || selectionStart !== value.length) return
    const token = recipientToken(value).text
    if (parseAddressList(token).addresses.length > 0) insert(', ')
  }

  return {
    separate,
    noteChange: () => {
      entered.current = null
    },
    onMouseDown: ({ currentTarget, timeStamp }: MouseEvent<HTMLInputElement>) => {
      if (document.activeElement !== currentTarget) entered.current = timeStamp
    },
    onClick: ({ currentTarget, timeStamp, detail }: MouseEvent<HTMLInputElement>) => {
      const { selectionStart, selectionEnd, value } = currentTarget
      const selects = selectionStart !== selectionEnd && detail !== 2
      if (entered.current === null || timeStamp - entered.current > ONE_CLICK_MS || selects) return
      currentTarget.setSelectionRange(value.length, value.length)
      currentTarget.scrollLeft = currentTarget.scrollWidth
    },
    beforeKey: ({ currentTarget, key, ctrlKey, metaKey }: KeyboardEvent<HTMLInputElement>) => {
      if (!(ctrlKey || metaKey) && (LETTER.test(key) || key === INPUT_METHOD)) separate(currentTarget)
    }
  }
}
