import { type ChangeEvent, type FocusEvent, type KeyboardEvent, type MouseEvent, useRef } from 'react'
import { parseAddressList } from '../../kit/people.ts'
import { recipientToken } from './recipient-field.ts'

/** Where a full line ends. Whoever clicks there means the end of what is hidden. */
const EDGE = 32

const SIGN = /^[^\p{L}\p{N}"]$/u
/** What a key is called that an input method takes. */
const INPUT_METHOD = 'Process'
/** Unlike what was pasted or undone. */
const TYPED = /^(?:insert(?:Text|Composition)|delete)/
const REMOVES = /^(?:Delete|Backspace)$/
const MOVES = /^(?:Arrow|Home$|End$)/

const PERSON = /<[^<>]+>$/
const PERSON_HERE = /^(?:"[^"]*"|[^",;])*<[^<>]+>\s*(?:[,;][\s,;]*|$)/
/** Whoever takes out only a part of an address writes on in its place. */
const ENDS_PERSON = /[,;]\s*$/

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
  /** The focus has just come from another field by key. */
  const entering = useRef(false)
  /** The mouse button went down in the field, which brings the focus before there is a click. */
  const pressed = useRef(false)
  /** Somebody was taken out, which leaves the cursor before the next address. */
  const removed = useRef(false)

  /** Begins the next person before something is typed, or pasted if there is no key. */
  const separate = (input: HTMLInputElement, key?: string) => {
    // Before the Tab key is up.
    if (entering.current) input.setSelectionRange(input.value.length, input.value.length)
    entering.current = false
    const moved = (removed.current && isBeforeNext(input)) || meansNext(input, clicked.current)
    if (moved && input.selectionStart !== input.selectionEnd) {
      input.setSelectionRange(...(personAt(input) ?? [0, 0]))
      document.execCommand('delete')
    }
    const { value } = input
    if (moved) input.setSelectionRange(value.length, value.length)
    clicked.current = false
    removed.current = false
    if (input.selectionStart !== value.length) return
    const { text } = recipientToken(value)
    const goesOn = key !== undefined && typing.current
    const isWhole = PERSON.test(text) || (!goesOn && parseAddressList(text).addresses.length > 0)
    // Signs belong to an address, or separate by themselves.
    if (text !== '' && (moved || (isWhole && !SIGN.test(key ?? '')))) insert(', ')
  }

  return {
    separate,
    /** What was pasted is whole. */
    notePaste: () => {
      typing.current = false
    },
    /** The Enter key ends an address as a comma does. */
    finish: ({ value, selectionStart }: HTMLInputElement) => {
      const { addresses } = parseAddressList(recipientToken(value).text)
      if (selectionStart === value.length && addresses.length > 0) insert(', ')
    },
    noteFocus: ({ relatedTarget }: FocusEvent<HTMLInputElement>) => {
      // Whoever looked into another window goes on where they were.
      if (!relatedTarget) return
      typing.current = false
      entering.current = !pressed.current
    },
    /** The button may come up outside the field. */
    notePress: () => {
      pressed.current = true
    },
    /** The Tab key selects all, and the next letter would replace everybody. */
    noteKeyUp: ({ currentTarget, key }: KeyboardEvent<HTMLInputElement>) => {
      if (key !== 'Tab') return
      entering.current = false
      currentTarget.setSelectionRange(currentTarget.value.length, currentTarget.value.length)
    },
    noteChange: ({ currentTarget, nativeEvent }: ChangeEvent<HTMLInputElement>) => {
      const { inputType } = nativeEvent as InputEvent
      clicked.current = false
      typing.current = TYPED.test(inputType)
      // What comes back is selected, and the next letter would replace it.
      if (inputType === 'historyUndo') currentTarget.selectionStart = currentTarget.selectionEnd
    },
    noteClick: ({ currentTarget, clientX, detail }: MouseEvent<HTMLInputElement>) => {
      const { value, selectionStart, selectionEnd } = currentTarget
      const atEdge = clientX > currentTarget.getBoundingClientRect().right - EDGE
      clicked.current = true
      pressed.current = false
      typing.current = false
      // What was drawn over stays selected, and so does all after a triple click.
      if (detail > 2 || (detail !== 2 && selectionStart !== selectionEnd)) return
      const person = detail === 2 ? personAt(currentTarget) : null
      if (atEdge) currentTarget.setSelectionRange(value.length, value.length)
      else if (person) currentTarget.setSelectionRange(...person)
    },
    noteKey: ({ currentTarget, key, ctrlKey, metaKey }: KeyboardEvent<HTMLInputElement>) => {
      const { selectionStart, selectionEnd } = currentTarget
      const withControl = ctrlKey || metaKey
      pressed.current = false
      if (withControl || MOVES.test(key)) entering.current = false
      if (REMOVES.test(key) || (withControl && key === 'x')) {
        removed.current = ENDS_PERSON.test(currentTarget.value.slice(selectionStart ?? 0, selectionEnd ?? 0))
      } else if (MOVES.test(key)) clicked.current = removed.current = false
      else if (!withControl && (key.length === 1 || key === INPUT_METHOD)) separate(currentTarget, key)
    }
  }
}

function isBeforeNext({ value, selectionStart }: HTMLInputElement): boolean {
  const at = selectionStart ?? value.length
  return at < value.length && recipientToken(value.slice(0, at)).text === ''
}

/**
 * Whether the cursor stands before a person or, after a click, in the midst of one; or somebody's name is selected,
 * whose address would stay.
 */
function meansNext(input: HTMLInputElement, clicked: boolean): boolean {
  const { value, selectionStart, selectionEnd } = input
  const [start, end] = personAt(input) ?? []
  if (end === undefined || selectionStart === null || selectionEnd === null || selectionStart === value.length)
    return false
  if (selectionStart === selectionEnd) return clicked || selectionStart === start
  return selectionEnd <= end && selectionStart < value.indexOf('<', start)
}

/** Where "Ann Lee <ann@…>, " begins and ends. What can't be sent so is no person yet, and is corrected in its place. */
function personAt({ value, selectionStart }: HTMLInputElement): readonly [number, number] | null {
  const { start } = recipientToken(value.slice(0, selectionStart ?? 0))
  const person = PERSON_HERE.exec(value.slice(start))?.[0]
  return person && parseAddressList(person).invalid.length === 0 ? [start, start + person.length] : null
}
