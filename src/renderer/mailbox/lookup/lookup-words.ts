import { wholeWordsOf } from '../../../shared/secrets/halved-secrets.ts'
import { shownSubject } from '../../../shared/shown-subject.ts'
import { cutText, squashWhitespace } from '../../../shared/text.ts'
import { INBOX } from '../../store/mail-identity.ts'
import type { MessageRow } from '../../store/message-row.ts'
import type { MailSearch } from './search-mail.ts'

// How the assistant's and the agents' lookups speak of mail: to the model, and in their labels to the user.

const MAX_LABEL_CHARS = 60

export const NO_MATCH_NOTE =
  'No emails match (Spam and Trash are not searched). Try fewer or other words, only a sender, or a wider date range.'
export const PARTIAL_MATCH_NOTE = 'No email has every word; these have the most of them.'

export function quoted(text: string): string {
  return `“${text.length > MAX_LABEL_CHARS ? `${cutText(text, MAX_LABEL_CHARS - 1)}…` : text}”`
}

export function subjectOf({ subject }: Pick<MessageRow, 'subject'>): string {
  return shownSubject(squashWhitespace(subject))
}

export function previewOf({ snippet }: MessageRow, max: number): string {
  return cutText(wholeWordsOf(squashWhitespace(snippet)), max)
}

export function folderName(path: string): string {
  return path === INBOX ? 'Inbox' : path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('.')) + 1)
}

/** `mailbox` is the address of the one account that was searched. */
export function searchLabel({ unread, starred, terms, from, hasAttachment }: MailSearch, mailbox?: string): string {
  return [
    'Searched',
    [unread && 'unread', starred && 'starred'].filter(Boolean).join(', '),
    'mail',
    mailbox && `in ${mailbox}`,
    terms.length > 0 && `for ${quoted(terms.join(' '))}`,
    from && `from ${quoted(from)}`,
    hasAttachment && 'with attachments'
  ]
    .filter(Boolean)
    .join(' ')
}

export function readLabel(mail: Pick<MessageRow, 'subject'>): string {
  return `Read ${quoted(subjectOf(mail))}`
}

export function todosLabel(includeDone: boolean): string {
  return includeDone ? 'Checked all your schedules' : 'Checked your open schedules'
}
