import {
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
  type Ref,
  type SyntheticEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState
} from 'react'
import { latinKey } from '../../kit/latin-key.ts'
import { parseAddressList } from '../../kit/people.ts'
import { carriesFiles } from '../files/dragged-files.ts'
import {
  chooseRecipients,
  isCorrecting,
  leaveRecipients,
  pressKey,
  type RecipientField,
  recipientsOf,
  takeSuggestion,
  typeRecipient
} from './edit-recipients.ts'
import { PersonChip } from './person-chip.tsx'
import { pastedRecipients } from './recipient-text.ts'
import { Suggestions } from './suggestions.tsx'

interface RecipientInputProps {
  readonly ref?: Ref<HTMLInputElement>
  readonly label: string
  readonly value: string
  readonly onChange: (value: string) => void
  readonly placeholder?: string
  readonly disabled?: boolean
  readonly autoFocus?: boolean
}

/** Whom a letter goes to: the people, and an input for the next one. */
export function RecipientInput({ ref, label, value, onChange, placeholder, ...input }: RecipientInputProps) {
  const id = useId()
  const frame = useRef<HTMLLabelElement>(null)
  const [latest, setLatest] = useState(() => recipientsOf(value))
  // Another text may have come from outside.
  const field = latest.text === value ? latest : recipientsOf(value)
  const { entries, at, chosen } = field
  const [from, to] = chosen
  const isCorrected = isCorrecting(field)
  const typed = entries[at] ?? ''
  const [people, halfTyped] = [entries.slice(0, -1), entries.at(-1)]

  const change = (next: RecipientField | null) => {
    if (!next) return
    setLatest(next)
    if (next.text !== value) onChange(next.text)
    // In a full field, whoever is added pushes the input out of sight.
    if (next.text.length > value.length)
      requestAnimationFrame(() => frame.current?.control?.scrollIntoView({ block: 'nearest' }))
  }

  useLayoutEffect(() => {
    const input = frame.current?.control as HTMLInputElement
    if (isCorrecting(field) && !field.isTyping) input.select()
    frame.current?.querySelector('[aria-pressed=true]')?.scrollIntoView({ block: 'nearest' })
  }, [field])

  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    const { ctrlKey, metaKey, shiftKey, repeat, nativeEvent, currentTarget } = event
    const letter = latinKey(nativeEvent)
    const key = `${shiftKey ? 'Shift+' : ''}${ctrlKey || metaKey ? `Ctrl+${letter.toLowerCase()}` : letter}`
    const next = nativeEvent.isComposing ? null : pressKey(field, key, repeat, currentTarget.selectionEnd === 0)
    if (!next) return
    change(next)
    event.preventDefault()
    event.stopPropagation()
  }
  const copyChosen = (event: ClipboardEvent) => {
    if (from === to) return
    event.preventDefault()
    event.clipboardData.setData('text/plain', entries.slice(from, to).join(', '))
    if (event.type === 'cut') change(pressKey(field, 'Delete'))
  }
  const click = ({ target, currentTarget, detail }: MouseEvent) => {
    // A double click means whoever its first click has chosen. It may have brought someone else under the pointer.
    if (detail > 1 && from < to) return
    const person = target instanceof Element && target.closest('button')
    if (person) change(chooseRecipients(field, Number(person.value)))
    else if (from < to || (isCorrected && target === currentTarget)) change(leaveRecipients(field))
    frame.current?.control?.focus({ preventScroll: true })
  }

  const chip = (text: string, place: number) => (
    <PersonChip
      key={`${place} ${text}`}
      id={`${id}-${place}`}
      place={place}
      text={text}
      isChosen={place >= from && place < to}
    />
  )
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the input has the keys.
    <label
      ref={frame}
      htmlFor={id}
      // The empty input has its room at the right: whoever fills a line must not push it into one of its own.
      className="flex max-h-28 min-w-0 flex-1 cursor-text flex-wrap items-center gap-y-1 overflow-y-auto py-1 pr-3 has-disabled:pointer-events-none has-disabled:text-muted"
      // The keyboard stays in the input.
      onMouseDown={(event) => event.target instanceof HTMLInputElement || event.preventDefault()}
      onClick={click}
      onDoubleClick={() => from < to && change(pressKey(field, 'Enter'))}
    >
      <span id={`${id}-people`} className="contents">
        {people.slice(0, at).map(chip)}
      </span>
      <Suggestions field={field} onTake={(address) => change(takeSuggestion(field, address))}>
        <input
          {...input}
          ref={ref}
          id={id}
          value={typed}
          placeholder={value === '' ? placeholder : undefined}
          aria-label={label}
          aria-describedby={`${id}-people`}
          aria-invalid={!field.isTyping && !isCorrected && typed !== ''}
          {...(from < to && { 'aria-activedescendant': `${id}-${from}` })}
          autoComplete="off"
          spellCheck={false}
          // Nobody translates an address.
          data-selection-managed
          onChange={({ target }) => change(typeRecipient(field, target.value))}
          // Tab selects what is half typed, and the next letter would replace it.
          onFocus={({ target, relatedTarget }) => relatedTarget && target.setSelectionRange(typed.length, typed.length)}
          // Whoever looks into another window goes on where they were.
          onBlur={({ target }) => target !== document.activeElement && onceReleased(() => setLatest(leaveRecipients))}
          onKeyDown={handleKey}
          onCopy={copyChosen}
          onCut={copyChosen}
          onPaste={(event) => insertRecipients(event, event.clipboardData)}
          // The browser selects what it drops, and the next letter would replace it. A file's path may come as text, too.
          onDrop={(event) => carriesFiles(event.dataTransfer) || insertRecipients(event, event.dataTransfer)}
          className={`field-sizing-content h-7 min-w-3 max-w-full select-text bg-transparent px-1 last:-mr-3 last:grow decoration-wavy focus:outline-hidden placeholder:text-muted aria-invalid:not-focus:text-danger aria-invalid:not-focus:underline ${isCorrected ? 'pr-8' : ''} ${from < to ? 'caret-transparent' : ''}`}
        />
      </Suggestions>
      {people.slice(at + 1).map((text, index) => chip(text, at + 1 + index))}
      {at !== people.length && <span className="pointer-events-none truncate px-1 empty:hidden">{halfTyped}</span>}
    </label>
  )
}

/** The people take another room once the field is left. A button that is being pressed must not move away by that. */
function onceReleased(run: () => void): void {
  if (document.querySelector(':active')) requestAnimationFrame(() => onceReleased(run))
  else run()
}

/** A field of one line drops line ends, and whoever comes whole must not grow together with what is typed. */
function insertRecipients(event: SyntheticEvent<HTMLInputElement>, data: DataTransfer): void {
  const text = pastedRecipients(data.getData('text/plain').trim())
  if (text === '') return
  const { value, selectionStart, selectionEnd } = event.currentTarget
  const isBeside = selectionStart === 0 || selectionEnd === value.length
  const isWhole = isBeside && parseAddressList(text).addresses.length > 0
  event.preventDefault()
  event.currentTarget.focus()
  document.execCommand('insertText', false, isWhole ? `, ${text}, ` : text)
}
