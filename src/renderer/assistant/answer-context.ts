import { emailKey, withAsciiDomain } from '../../shared/email-address.ts'
import { REPLY_PREFIX } from '../../shared/mail-words.ts'
import { parseAddressList } from '../kit/people.ts'
import type { AssistantChat, ChatTurn, MailRef } from '../store/assistant-chat.ts'
import { normalizeSubject } from '../store/subjects.ts'
import type { AnswerDraft } from './answer-draft.ts'
import { attachmentsOf, lookupsSinceUser } from './chat.ts'

/** What the model knew when it wrote an answer. */
export type ChatBefore = Pick<AssistantChat, 'turns' | 'mails'>

/** From the "@" outwards: trying each letter as a beginning takes the square of a long word's length. */
const EMAIL = /@(?<=([\p{L}\p{N}._%+-]+)@)[\p{L}\p{N}-]+(?:\.[\p{L}\p{N}-]+)+/gu

/** The turns before an answer and the mails given out in them. What a chat finds later changes no earlier draft. */
export function chatBefore(chat: AssistantChat, turnId: string): ChatBefore {
  const position = chat.turns.findIndex(({ id }) => id === turnId)
  const turns = position === -1 ? chat.turns : chat.turns.slice(0, position)
  const found = turns.flatMap((turn) => (turn.role === 'tool' ? turn.refs : []))
  const given = new Set([...attachmentsOf({ turns }).map(({ ref }) => ref), ...found])
  return { turns, mails: Object.fromEntries(Object.entries(chat.mails).filter(([ref]) => given.has(ref))) }
}

/** The mail that an answer is about: the last one read for it, else the last one attached. */
export function replyTargetFor(before: ChatBefore): MailRef | undefined {
  const read = lookupsSinceUser(before).findLast(({ name, refs }) => name === 'read_mail' && refs.length > 0)
  const ref = read?.refs[0] ?? attachmentsOf(before).at(-1)?.ref
  return ref === undefined ? undefined : before.mails[ref]
}

/** The mail that a draft answers by its "Re:" alone. */
export function replyBySubject(before: ChatBefore, subject: string): MailRef | undefined {
  if (!REPLY_PREFIX.test(subject)) return undefined
  const newestFirst = Object.values(before.mails).toSorted((a, b) => b.date - a.date)
  const key = normalizeSubject(subject)
  return [replyTargetFor(before), ...newestFirst].find((mail) => mail && normalizeSubject(mail.subject) === key)
}

/** What else was looked up for an answer, and so may have found its way into a draft. */
export function otherMailsConsulted(before: ChatBefore, answeredMailId?: string): readonly MailRef[] {
  const refs = new Set(lookupsSinceUser(before).flatMap(({ refs }) => refs))
  return [...refs].flatMap((ref) => before.mails[ref] ?? []).filter(({ mailId }) => mailId !== answeredMailId)
}

/** Every address that the model was shown. What it wrote itself proves nothing. */
export function addressesSeen({ turns, mails }: ChatBefore, ownEmails: readonly string[]): ReadonlySet<string> {
  const senders = Object.values(mails).map(({ from }) => from.email)
  const addresses = [...ownEmails, ...senders, ...turns.flatMap(addressesOfTurn)]
  return new Set(addresses.map((address) => emailKey(withAsciiDomain(address))))
}

/** The recipients that the model may have made up. */
export function unverifiedRecipients({ to, cc, bcc }: AnswerDraft, seen: ReadonlySet<string>): readonly string[] {
  const recipients = [to, cc, bcc].flatMap((field) => parseAddressList(field).addresses.map(({ email }) => email))
  return [...new Set(recipients)].filter((email) => !seen.has(emailKey(email)))
}

function addressesOfTurn(turn: ChatTurn): readonly string[] {
  if (turn.role === 'assistant') return []
  if (turn.role === 'tool') return addressesIn(turn.result)
  const texts = [turn.text, ...turn.attachments.flatMap(({ text, summary = [] }) => [text, ...summary])]
  const people = turn.attachments.flatMap(({ from, to }) => [from, ...to])
  return [...people.map(({ email }) => email), ...texts.flatMap(addressesIn)]
}

function addressesIn(text: string): readonly string[] {
  return Array.from(text.matchAll(EMAIL), ([atDomain, mailbox]) => `${mailbox}${atDomain}`)
}
