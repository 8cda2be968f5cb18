import { emailKey } from '../../shared/email-address.ts'
import { hasThreadableMessageId } from '../insights/replies/reply-rules.ts'
import type { MessageRow } from '../store/message-row.ts'

export const MAX_REPLY_MAIL_AGE_MS = 14 * 24 * 3_600_000

const NO_REPLY_WORDS = [
  ...['no reply', 'do not reply', 'ne pas repondre', 'nicht antworten', 'mailer daemon'].map((phrase) =>
    phrase.replaceAll(' ', '[_.-]?')
  ),
  'mailer|daemon|postmaster|bounces?|notifications?|notify|alerts?|automated|digest|newsletters?'
]
const NO_REPLY = new RegExp(`(?:^|[._+-])(?:${NO_REPLY_WORDS.join('|')})(?:[._+\\d-]|$)`, 'i')

interface SkipFacts {
  readonly mail: MessageRow
  /** As `emailKey` writes them. */
  readonly selfEmails: ReadonlySet<string>
  readonly now: number
  readonly isSpam?: boolean | undefined
  readonly newerInThread?: boolean
}

/** Why the AI needn't be asked about this mail at all. */
export function replySkipReason({ mail, selfEmails, now, isSpam, newerInThread }: SkipFacts) {
  if (!hasThreadableMessageId(mail.messageId)) return 'no-id'
  if (selfEmails.has(emailKey(mail.from.email))) return 'own'
  if (mail.flags.answered) return 'answered'
  if (now - mail.date > MAX_REPLY_MAIL_AGE_MS) return 'old'
  if (mail.category !== 'important') return 'category'
  if (mail.hasListUnsubscribe || mail.bulk?.listId || mail.bulk?.automated) return 'bulk'
  if (isNoReplyAddress(mail.from.email)) return 'no-reply'
  if (mail.calendar) return 'invite'
  if (isSpam) return 'spam'
  return newerInThread ? 'superseded' : undefined
}

export function isNoReplyAddress(email: string): boolean {
  return NO_REPLY.test(email.split('@', 1)[0] ?? '')
}
