import { type ChangeEvent, type KeyboardEvent, type MouseEvent, useRef } from 'react'
import { parseAddressList } from '../../kit/people.ts'
import { recipientToken } from './recipient-field.ts'

/** Where a line is cut off. Whoever clicks there means what follows. */
const EDGE = 32

const LETTER = /^[\p{L}\p{N}"]$/u
/** What a key is called that an input method takes. */
const INPUT_METHOD = 'Process'
const MOVES = /^(?:Arrow|Home$|End$)/

const ENTRY = /^(?:"[^"]*"?|[^",;])*/
const PERSON = /<[^<>]+>\s*$/

interface Click {
  readonly atEdge: boolean
  /** How many of a double or triple click it was. */
  readonly detail: number
}

/**
 * In one line of text, a person is easily added in the midst of another's address, often out of sight, and the letter
 * goes to that address. What is typed after a click on "Ann Lee <ann@…>", or behind a whole address that was there
 * before, begins a person at the end. An address that the user wrote without a name is corrected where the click lands.
 */
export function useNextRecipient(insert: (text: string) => void) {
  /** The last one, until something is typed or the cursor moved. */
  const click = useRef<Click | null>(null)
  /** Whether the address at the end may be half typed. */
  const typing = useRef(false)

  const separate = (input: HTMLInputElement) => {
    const { value } = input
    const moved = click.current !== null && meansNext(click.current, input)
    if (moved) input.setSelectionRange(value.length, value.length)
    click.current = null
    if (input.selectionStart !== value.length) return
    const { text } = recipientToken(value)
    const isWhole = PERSON.test(text) || (!typing.current && parseAddressList(text).addresses.length > 0)
    if (text !== '' && (moved || isWhole)) insert(', ')
  }

  return {
    separate,
    noteFocus: () => {
      typing.current = false
    },
    noteChange: ({ nativeEvent }: ChangeEvent<HTMLInputElement>) => {
      click.current = null
      typing.current = !(nativeEvent as InputEvent).inputType?.startsWith('history')
    },
    noteClick: ({ currentTarget, clientX, detail }: MouseEvent<HTMLInputElement>) => {
      const { scrollLeft, clientWidth, scrollWidth } = currentTarget
      const isCutOff = scrollLeft + clientWidth < scrollWidth - 1
      const atEdge = isCutOff && clientX > currentTarget.getBoundingClientRect().right - EDGE
      click.current = { atEdge, detail }
    },
    noteKey: ({ currentTarget, key, ctrlKey, metaKey }: KeyboardEvent<HTMLInputElement>) => {
      if (MOVES.test(key)) click.current = null
      else if (!(ctrlKey || metaKey) && (LETTER.test(key) || key === INPUT_METHOD)) separate(currentTarget)
    }
  }
}

function meansNext({ atEdge, detail }: Click, { value, selectionStart, selectionEnd }: HTMLInputElement): boolean {
  const at = selectionStart ?? value.length
  // What was selected on purpose is replaced.
  if (at === value.length || detail > 2 || (detail === 1 && selectionEnd !== at)) return false
  const { start } = recipientToken(value.slice(0, at))
  return atEdge || PERSON.test(ENTRY.exec(value.slice(start))?.[0] ?? '')
}
