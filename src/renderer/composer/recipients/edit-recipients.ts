import type { MailAddress } from '../../../shared/email-address.ts'
import { parseAddressList, splitAddresses } from '../../kit/people.ts'
import { recipientToken, withSuggestion } from './recipient-text.ts'

/** A field's text as people. All follows from that text but who is being typed, corrected or chosen. */
export interface RecipientField {
  readonly text: string
  /** Everybody, and last what is half typed. */
  readonly entries: readonly string[]
  /**
   * Which of them stands in the input: the last, or who is corrected in their place. While someone is chosen it is
   * empty, and what is typed then begins the next person.
   */
  readonly at: number
  /** Who is chosen: from the first place to before the second. */
  readonly chosen: readonly [number, number]
  /** The last change was one of the text in the input. */
  readonly isTyping: boolean
  /** What undoing and redoing lead to. */
  readonly before?: RecipientField | undefined
  readonly after?: RecipientField | undefined
}

/** All are people but what is half typed at the end. */
export function recipientsOf(text: string, before?: RecipientField, after?: RecipientField): RecipientField {
  const { start, text: last } = recipientToken(text)
  const end = parseAddressList(last).invalid.length > 0 ? start : text.length
  const people = splitAddresses(text.slice(0, end))
  const entries = [...people, text.slice(end)]
  return { text, entries, at: people.length, chosen: [0, 0], isTyping: false, before, after }
}

export function isCorrecting({ entries, at }: RecipientField): boolean {
  return at < entries.length - 1
}

/** A separator ends whoever stands before it, and the blank behind it begins nobody. */
export function typeRecipient(field: RecipientField, input: string): RecipientField {
  const { at, isTyping } = field
  const typed = input.trimStart()
  const previous = field.entries[at] ?? ''
  if (typed === previous) return field
  const entries = field.entries.toSpliced(at, 1, typed)
  // What is typed letter after letter is one step, and so is a correction.
  const isNextLetter = typed.length === previous.length + 1
  const next = change(field, textOf(entries), isTyping && (isNextLetter || isCorrecting(field)))
  return recipientToken(typed).start > 0 ? next : { ...next, entries, at, isTyping: true }
}

export function takeSuggestion(field: RecipientField, address: MailAddress): RecipientField {
  const [typed, others] = [field.entries.slice(0, field.at + 1), field.entries.slice(field.at + 1)]
  return change(field, withSuggestion(textOf(typed), address) + textOf(others))
}

/** Ends what is typed, corrected or chosen: a whole address is a person now, and what is half typed stays so. */
export function leaveRecipients({ text, before, after }: RecipientField): RecipientField {
  return recipientsOf(text, before, after)
}

export function chooseRecipients(field: RecipientField, from: number, to = from + 1): RecipientField {
  // Whoever was emptied while being corrected is gone.
  const placeOf = (index: number) => field.entries.slice(0, index).filter(Boolean).length
  const next = leaveRecipients(field)
  const at = next.entries[next.at] === '' ? next.at : next.at + 1
  return { ...next, at, chosen: [placeOf(from), placeOf(to)] }
}

/** What a key makes of the field, unless it is one for the text in the input. */
export function pressKey(field: RecipientField, key: string, isHeld = false, isAtStart = false): RecipientField | null {
  const { entries, at, chosen, after } = field
  const people = entries.length - 1
  const typed = entries[at] ?? ''
  if (key === 'Ctrl+z') return undo(field)
  if (key === 'Shift+Ctrl+z' || key === 'Ctrl+y') return after ?? field
  if (key === 'Ctrl+a' && typed === '') return chooseRecipients(field, 0, people)
  // The press that begins a correction would end it.
  if (key === 'Enter' && isHeld) return field
  if (chosen[0] < chosen[1]) return pressOnChosen(field, key, isHeld)
  if (isCorrecting(field))
    return key === 'Enter' ? leaveRecipients(field) : key === 'Escape' ? leaveRecipients(undo(field)) : null
  if (key === 'Enter' && typed !== '') return typeRecipient(field, `${closed(typed)},`)
  const leadsBack = key === 'ArrowLeft' ? isAtStart : key === 'Backspace' && typed === ''
  return leadsBack && !isHeld && people > 0 ? chooseRecipients(field, people - 1) : null
}

function pressOnChosen(field: RecipientField, key: string, isHeld: boolean): RecipientField | null {
  const { entries, chosen } = field
  const [from, to] = chosen
  const people = entries.length - 1
  const others = entries.toSpliced(from, to - from)
  if (key === 'Delete' || key === 'Backspace') return isHeld ? field : change(field, textOf(others))
  if (key === 'Enter' && to - from === 1) return { ...field, at: from, chosen: [0, 0] }
  if (key === 'ArrowLeft') return chooseRecipients(field, Math.max(from - 1, 0))
  if (key === 'ArrowRight' && to < people) return chooseRecipients(field, to)
  return key === 'ArrowRight' || key === 'Escape' ? leaveRecipients(field) : null
}

function undo(field: RecipientField): RecipientField {
  const { before, isTyping } = field
  // Whoever is being corrected is first as they were.
  if (!before || (isCorrecting(field) && !isTyping)) return leaveRecipients(field)
  // Nor does undoing begin a correction: it selects all of their text, and the next letter would replace them.
  return { ...(before.isTyping ? before : leaveRecipients(before)), after: field }
}

function change(field: RecipientField, text: string, isSameStep = false): RecipientField {
  return recipientsOf(text, isSameStep ? field.before : field)
}

function textOf(entries: readonly string[]): string {
  return [...entries.slice(0, -1).filter(Boolean).map(closed), ...entries.slice(-1)].join(', ')
}

/** A quote that is still open would take in whoever follows. */
function closed(entry: string): string {
  return entry.split('"').length % 2 === 0 ? `${entry}"` : entry
}
