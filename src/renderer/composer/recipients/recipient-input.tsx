import { type ChangeEvent, type ClipboardEvent, type KeyboardEvent, type Ref, useId, useState } from 'react'
import { isValidEmail } from '../../../shared/email-address.ts'
import { Avatar } from '../../kit/avatar.tsx'
import { displayName } from '../../kit/people.ts'
import { PopoverAnchor, PopoverContent, PopoverRoot } from '../../kit/popover.tsx'
import { type Contact, suggestContacts } from './contacts.ts'
import { Highlight } from './highlight.tsx'
import { loadContacts } from './load-contacts.ts'
import { pastedRecipients, recipientToken, takenAddresses, withSuggestion } from './recipient-field.ts'
import { useNextRecipient } from './use-next-recipient.ts'

interface RecipientInputProps {
  readonly ref?: Ref<HTMLInputElement>
  readonly label: string
  readonly value: string
  readonly onChange: (value: string) => void
  readonly placeholder?: string
  readonly disabled?: boolean
  readonly autoFocus?: boolean
}

/** A line of addresses that suggests whom the one being typed may be. */
export function RecipientInput({ ref, label, value, onChange, ...input }: RecipientInputProps) {
  const listId = useId()
  const [contacts, setContacts] = useState<readonly Contact[]>([])
  /** The text for which suggestions are wanted: what was typed last, until one is chosen or all are refused. */
  const [typed, setTyped] = useState<string | null>(null)
  const [marked, setMarked] = useState<number | null>(null)
  const next = useNextRecipient(insertText)

  const token = recipientToken(value).text
  const suggestions = typed === value ? suggestContacts(contacts, token, takenAddresses(value)) : []
  // A whole address is what the user means; Enter and Tab must not replace it unasked.
  const active = marked ?? (isValidEmail(token) ? -1 : 0)

  const change = (event: ChangeEvent<HTMLInputElement>) => {
    const text = event.target.value
    setTyped(text)
    setMarked(null)
    next.noteChange(event)
    onChange(text)
  }
  const choose = ({ address }: Contact) => {
    const field = document.activeElement as HTMLInputElement
    field.select()
    insertText(withSuggestion(value, address))
    setTyped(null)
  }

  const pressKey = (event: KeyboardEvent<HTMLInputElement>) => {
    next.noteKey(event)
    if (event.nativeEvent.isComposing) return
    // Ctrl+Enter sends the letter; it doesn't choose the first suggestion.
    const sends = event.ctrlKey || event.metaKey
    const chosen = sends ? undefined : suggestions[active]
    if (event.key === 'Enter' && !sends && !chosen) next.finish(event.currentTarget)
    if (suggestions.length === 0) return
    if (event.key === 'ArrowDown') setMarked((active + 1) % suggestions.length)
    else if (event.key === 'ArrowUp') setMarked((Math.max(active, 0) || suggestions.length) - 1)
    else if (event.key === 'Escape') setTyped(null)
    else if ((event.key === 'Enter' || event.key === 'Tab') && !event.shiftKey && chosen) choose(chosen)
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <PopoverRoot open={suggestions.length > 0} onOpenChange={(open) => open || setTyped(null)}>
      <PopoverAnchor asChild>
        <input
          {...input}
          ref={ref}
          value={value}
          role="combobox"
          aria-label={label}
          aria-autocomplete="list"
          aria-expanded={suggestions.length > 0}
          aria-controls={listId}
          aria-activedescendant={suggestions[active] && `${listId}-${active}`}
          autoComplete="off"
          spellCheck={false}
          onChange={change}
          onMouseDown={next.notePress}
          onClick={next.noteClick}
          onContextMenu={next.noteClick}
          onFocus={(event) => {
            next.noteFocus(event)
            loadContacts().then(setContacts, (error: unknown) =>
              console.error('[compose] could not read the contacts:', error)
            )
          }}
          onBlur={() => setTyped(null)}
          onKeyDown={pressKey}
          onKeyUp={next.noteKeyUp}
          onPaste={(event) => {
            next.separate(event.currentTarget)
            pasteRecipients(event)
            next.notePaste()
          }}
          className="h-9 min-w-0 flex-1 select-text text-ellipsis bg-transparent focus:outline-hidden placeholder:text-muted disabled:text-muted"
        />
      </PopoverAnchor>
      <PopoverContent
        id={listId}
        role="listbox"
        aria-label="Suggestions"
        align="start"
        className="w-80 max-w-[90vw]"
        onOpenAutoFocus={stayInField}
        onCloseAutoFocus={stayInField}
      >
        {suggestions.map((contact, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the field takes the keys.
          <div
            key={contact.address.email}
            id={`${listId}-${index}`}
            role="option"
            tabIndex={-1}
            aria-selected={index === active}
            onPointerDown={(event) => event.preventDefault()}
            onPointerMove={() => setMarked(index)}
            onClick={() => choose(contact)}
            className="group flex cursor-default items-center gap-2.5 rounded-[9px] px-2 py-1.5 aria-selected:bg-fill-strong"
          >
            <Avatar address={contact.address} size={28} />
            <span className="min-w-0">
              <span className="block truncate">
                <Highlight text={displayName(contact.address)} query={token} />
              </span>
              <span className="block truncate text-muted text-xs group-aria-selected:text-ink-secondary">
                <Highlight text={contact.address.email} query={token} />
              </span>
            </span>
          </div>
        ))}
      </PopoverContent>
    </PopoverRoot>
  )
}

function stayInField(event: Event): void {
  event.preventDefault()
}

/** A field of one line drops line ends, which would run a pasted list of addresses together. */
function pasteRecipients(event: ClipboardEvent): void {
  const text = event.clipboardData.getData('text/plain').trim()
  const recipients = pastedRecipients(text)
  if (recipients === text) return
  event.preventDefault()
  insertText(recipients)
}

/**
 * In place of what is selected, and the one way that the field's own undo knows of: it would mix up people. The browser
 * doesn't follow the cursor here as it does when someone types.
 */
function insertText(text: string): void {
  document.execCommand('insertText', false, text)
  const field = document.activeElement as HTMLInputElement
  if (field.selectionEnd === field.value.length) field.scrollLeft = field.scrollWidth
}
