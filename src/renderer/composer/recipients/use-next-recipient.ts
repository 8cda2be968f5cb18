import { type ChangeEvent, type FocusEvent, type KeyboardEvent, type MouseEvent, useRef } from 'react'
import { parseAddressList } from '../../kit/people.ts'
import { recipientToken } from './recipient-field.ts'

/** Where a full line ends. Whoever clicks there means the end of what is hidden. */
const EDGE = 32

const SIGN = /^[^\p{L}\p{N}"]$/u
/** What a key is called that an input method takes. */
const INPUT_METHOD = 'Process'
const MOVES = /^(?:Arrow|Home$|End$)/

const ENTRY = /^(?:"[^"]*"?|[^",;])*/
const PERSON = /<[^<>]+>\s*$/

/**
 * In one line of text, a person is easily added in the midst of another's address, often out of sight, and the letter
 * goes to that address. What is typed after a click on "Ann Lee <ann@…>", or behind a whole address that was there
 * before, begins a person at the end. An address that the user wrote without a name is corrected where the click lands.
 * A double click takes the whole person, whom the next letter replaces.
 */
export function useNextRecipient(insert: (text: string) => void) {
  /** A click has put the cursor where it is. */
  const clicked = useRef(false)
  /** Whether the address at the end may be half typed. */
  const typing = useRef(false)

  /** Begins the next person before something is typed, or pasted if there is no key. */
  const separate = (input: HTMLInputElement, key?: string) => {
    const { value } = input
    const moved = clicked.current && isInPerson(input)
    if (moved) input.setSelectionRange(value.length, value.length)
    clicked.current = false
    if (input.selectionStart !== value.length) return
    const { text } = recipientToken(value)
    const goesOn = key !== undefined && typing.current
    const isWhole = PERSON.test(text) || (!goesOn && parseAddressList(text).addresses.length > 0)
    // Signs belong to an address, or separate by themselves.
    if (text !== '' && (moved || (isWhole && !SIGN.test(key ?? '')))) insert(', ')
  }

  return {
    separate,
    noteFocus: ({ currentTarget }: FocusEvent<HTMLInputElement>) => {
      typing.current = false
      // The Tab key selects all, and the next letter would replace everybody.
      currentTarget.setSelectionRange(currentTarget.value.length, currentTarget.value.length)
    },
    noteChange: ({ nativeEvent }: ChangeEvent<HTMLInputElement>) => {
      clicked.current = false
      typing.current = !(nativeEvent as InputEvent).inputType?.startsWith('history')
    },
    noteClick: ({ currentTarget, clientX, detail }: MouseEvent<HTMLInputElement>) => {
      const { value, selectionStart, selectionEnd } = currentTarget
      const atEdge = clientX > currentTarget.getBoundingClientRect().right - EDGE
      clicked.current = true
      typing.current = false
      // What was drawn over stays selected, and so does all after a triple click.
      if (detail === 1 ? selectionStart !== selectionEnd : detail > 2) return
      if (atEdge) currentTarget.setSelectionRange(value.length, value.length)
      else if (detail === 2) currentTarget.setSelectionRange(...personAt(currentTarget))
    },
    noteKey: ({ currentTarget, key, ctrlKey, metaKey }: KeyboardEvent<HTMLInputElement>) => {
      if (MOVES.test(key)) clicked.current = false
      else if (!(ctrlKey || metaKey) && (key.length === 1 || key === INPUT_METHOD)) separate(currentTarget, key)
    }
  }
}

function isInPerson(input: HTMLInputElement): boolean {
  const { value, selectionStart, selectionEnd } = input
  const [start, end] = personAt(input)
  return selectionStart === selectionEnd && selectionStart !== value.length && start < end
}

/** Where "Ann Lee <ann@…>" begins and ends, if the cursor stands there; else what is selected. */
function personAt({ value, selectionStart, selectionEnd }: HTMLInputElement): [number, number] {
  const at = selectionStart ?? 0
  const { start } = recipientToken(value.slice(0, at))
  const entry = ENTRY.exec(value.slice(start))?.[0] ?? ''
  return PERSON.test(entry) ? [start, start + entry.length] : [at, selectionEnd ?? at]
}
