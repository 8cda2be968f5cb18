import { type KeyboardEvent, type ReactNode, useId, useState } from 'react'
import { isValidEmail, type MailAddress } from '../../../shared/email-address.ts'
import { Avatar } from '../../kit/avatar.tsx'
import { displayName } from '../../kit/people.ts'
import { PopoverAnchor, PopoverContent, PopoverRoot } from '../../kit/popover.tsx'
import { isTypedAs, MAX_SUGGESTIONS, suggestContacts } from './contacts.ts'
import { isCorrecting, type RecipientField } from './edit-recipients.ts'
import { Highlight } from './highlight.tsx'
import { latestContacts, loadContacts } from './load-contacts.ts'
import { takenAddresses } from './recipient-text.ts'

interface SuggestionsProps {
  readonly field: RecipientField
  readonly onTake: (address: MailAddress) => void
  /** The input that they are for. */
  readonly children: ReactNode
}

/** Makes an input suggest whom its user may mean. */
export function Suggestions({ field, onTake, children }: SuggestionsProps) {
  const id = useId()
  const [contacts, setContacts] = useState(latestContacts)
  /** Where the keys or the mouse have got to in the list, or that it isn't wanted, until something else is typed. */
  const [reached, setReached] = useState<{ field: RecipientField; place: number | null } | null>(null)

  const query = field.isTyping ? (field.entries[field.at] ?? '').trim() : ''
  // A whole address is what the user means; Enter and Tab must not replace it unasked.
  const place = reached?.field === field ? reached.place : isValidEmail(query) ? -1 : 0
  const surname = field.entries[field.at - 1] ?? ''
  const taken = takenAddresses(field.text)
  // "Lee, A" means "Lee, Ann" before it means Al.
  const namesakes = contacts.filter(({ address }) => isTypedAs(address, surname, query))
  const found = new Set([namesakes, contacts].flatMap((people) => suggestContacts(people, query, taken)))
  const suggestions = place === null ? [] : [...found].slice(0, MAX_SUGGESTIONS)
  const active = suggestions[place ?? -1]
  const reach = (place: number | null) => setReached({ field, place })

  const pressKey = (event: KeyboardEvent) => {
    const { key, shiftKey, ctrlKey, metaKey, nativeEvent } = event
    const count = suggestions.length
    // Ctrl+Enter sends the letter; it doesn't choose the first suggestion.
    if (count === 0 || place === null || ctrlKey || metaKey || nativeEvent.isComposing) return
    if (key === 'ArrowDown') reach((place + 1) % count)
    else if (key === 'ArrowUp') reach((Math.max(place, 0) || count) - 1)
    else if (key === 'Escape' && !isCorrecting(field)) reach(null)
    else if (active && !shiftKey && (key === 'Enter' || key === 'Tab')) onTake(active.address)
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return (
    <PopoverRoot open={suggestions.length > 0}>
      <PopoverAnchor
        asChild
        role="combobox"
        aria-autocomplete="list"
        aria-expanded={suggestions.length > 0}
        aria-controls={id}
        aria-activedescendant={active && `${id}-${place}`}
        onKeyDownCapture={pressKey}
        // Others come with the next letter: they must not slip under the pointer or Enter.
        onInput={() => setContacts(latestContacts)}
        onFocus={() =>
          loadContacts().then(
            (all) => setContacts((known) => (known.length > 0 ? known : all)),
            (error: unknown) => console.error('[compose] could not read the contacts:', error)
          )
        }
      >
        {children}
      </PopoverAnchor>
      <PopoverContent
        id={id}
        role="listbox"
        aria-label="Suggestions"
        align="start"
        className="w-80 max-w-[90vw]"
        onOpenAutoFocus={stayInField}
        onCloseAutoFocus={stayInField}
      >
        {suggestions.map((contact, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the input takes the keys.
          <div
            key={contact.address.email}
            id={`${id}-${index}`}
            role="option"
            tabIndex={-1}
            aria-selected={contact === active}
            onPointerDown={stayInField}
            onPointerMove={() => reach(index)}
            onClick={() => onTake(contact.address)}
            className="group flex cursor-default items-center gap-2.5 rounded-[9px] px-2 py-1.5 aria-selected:bg-fill-strong"
          >
            <Avatar address={contact.address} size={28} />
            <span className="min-w-0">
              <span className="block truncate">
                <Highlight text={displayName(contact.address)} query={query} />
              </span>
              <span className="block truncate text-muted text-xs group-aria-selected:text-ink-secondary">
                <Highlight text={contact.address.email} query={query} />
              </span>
            </span>
          </div>
        ))}
      </PopoverContent>
    </PopoverRoot>
  )
}

function stayInField(event: { preventDefault(): void }): void {
  event.preventDefault()
}
