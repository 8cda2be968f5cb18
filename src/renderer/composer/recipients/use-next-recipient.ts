import { type ChangeEvent, type KeyboardEvent, type MouseEvent, useRef } from 'react'
import { parseAddressList } from '../../kit/people.ts'
import { recipientToken } from './recipient-field.ts'

/** Where a full line ends. Whoever clicks there means what follows. */
const EDGE = 32

const SIGN = /^[^\p{L}\p{N}"]$/u
/** What a key is called that an input method takes. */
const INPUT_METHOD = 'Process'
const MOVES = /^(?:Arrow|Home$|End$)/

const ENTRY = /^(?:"[^"]*"?|[^",;])*/
const PERSON = /<[^<>]+>\s*$/

interface Click {
  readonly atEdge: boolean
  /** It drew over some text or was a double click: what is selected is replaced. */
  readonly selects: boolean
}

/**
 * In one line of text, a person is easily added in the midst of another's address, often out of sight, and the letter
 * goes to that address. What is typed after a click on "Ann Lee <ann@…>", or behind a whole address that was there
 * before, begins a person at the end. An address that the user wrote without a name is corrected where the click lands.
 * A double click takes the whole person, whom the next letter replaces.
 */
export function useNextRecipient(insert: (text: string) => void) {
  /** The last one, until something is typed or the cursor moved. */
  const click = useRef<Click | null>(null)
  /** Whether the address at the end may be half typed. */
  const typing = useRef(false)

  const separate = (input: HTMLInputElement, key = '') => {
    const { value } = input
    const moved = click.current !== null && meansNext(click.current, input)
    if (moved) input.setSelectionRange(value.length, value.length)
    click.current = null
    if (input.selectionStart !== value.length) return
    const { text } = recipientToken(value)
    const isWhole = PERSON.test(text) || (!typing.current && parseAddressList(text).addresses.length > 0)
    // Signs go on with an address, or separate by themselves.
    if (text !== '' && (moved || (isWhole && !SIGN.test(key)))) insert(', ')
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
      const { value, selectionStart, selectionEnd } = currentTarget
      const atEdge = clientX > currentTarget.getBoundingClientRect().right - EDGE
      const [start, end] = personAt(value, selectionStart ?? 0)
      if (detail === 2 && atEdge) currentTarget.setSelectionRange(value.length, value.length)
      else if (detail === 2 && start < end) currentTarget.setSelectionRange(start, end)
      click.current = { atEdge, selects: detail === 1 ? selectionStart !== selectionEnd : !atEdge }
    },
    noteKey: ({ currentTarget, key, ctrlKey, metaKey }: KeyboardEvent<HTMLInputElement>) => {
      if (MOVES.test(key)) click.current = null
      else if (!(ctrlKey || metaKey) && (key.length === 1 || key === INPUT_METHOD)) separate(currentTarget, key)
    }
  }
}

function meansNext({ atEdge, selects }: Click, { value, selectionStart }: HTMLInputElement): boolean {
  const at = selectionStart ?? value.length
  const [start, end] = personAt(value, at)
  return !selects && at < value.length && (atEdge || start < end)
}

/** Where "Ann Lee <ann@…>" begins and ends, if the cursor stands there. */
function personAt(value: string, at: number): readonly [number, number] {
  const { start } = recipientToken(value.slice(0, at))
  const entry = ENTRY.exec(value.slice(start))?.[0] ?? ''
  return PERSON.test(entry) ? [start, start + entry.length] : [at, at]
}
