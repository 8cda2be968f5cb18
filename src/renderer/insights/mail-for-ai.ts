/*
 * Shapes mails, addresses, invitations, labels and the user's own name into what AI requests
 * carry, with long texts cut and long lists shortened. A mail goes out either nearly whole,
 * through mailForAi, or as a short plain-text sample for label discovery, through sampleForAi. The
 * functions build new objects and leave the stored ones as they are. Optional fields are spread in
 * conditionally, so an absent one stays absent instead of becoming an undefined property.
 */
import { AI_LABEL_LIMITS, AI_MAIL_LIMITS, MAX_LABEL_SAMPLE_TEXT } from '../../shared/ai-limits.ts'
import type { MailAddress } from '../../shared/email-address.ts'
import type { SmartLabel } from '../../shared/insight.ts'
import type { CalendarInvite } from '../../shared/mail-message.ts'
import { wholeWordsOf } from '../../shared/secrets/halved-secrets.ts'
import { cutText } from '../../shared/text.ts'
import { withoutPictureData } from '../../shared/web-links.ts'
import { cutBeforeSecret, mailText } from '../mailbox/lookup/mail-text.ts'
import { accountById, currentUser, useApp } from '../state/app.ts'
import type { StoredMessage } from '../store/message-row.ts'

// The main process refuses a request whole when one field is too long, and would do so at every try. Whatever
// goes into an AI request is cut to its limits here.

type Mail = Pick<StoredMessage, 'subject' | 'from' | 'to' | 'date' | 'html' | 'text'>

/**
 * Picture data goes before the cut, or it would use up the body's limit and push out words. An
 * empty html or text is kept, since the test is for undefined.
 */
export function mailForAi({ subject, from, to, date, html, text }: Mail) {
  return {
    subject: line(subject),
    from: addressForAi(from),
    to: addressesForAi(to),
    date,
    ...(html !== undefined && { html: cutText(withoutPictureData(html), AI_MAIL_LIMITS.body) }),
    ...(text !== undefined && { text: cutText(text, AI_MAIL_LIMITS.body) })
  }
}

/** A label discovery takes many mails, and little of each. */
const SAMPLE_LIMITS = { subject: 300, name: 100, email: 320, source: 50_000 } as const

/**
 * The sources are cut before mailText reads them, which bounds the work for each mail, and the
 * resulting words are cut again to the much smaller sample. A mail that yields no words falls back
 * on its snippet. An empty sender name is left out, while addressForAi would keep it.
 */
export function sampleForAi({ id, subject, from: { name, email }, text = '', html = '', snippet }: StoredMessage) {
  const words = mailText({ text: cutText(text, SAMPLE_LIMITS.source), html: cutText(html, SAMPLE_LIMITS.source) })
  return {
    id: cutText(id, AI_MAIL_LIMITS.id),
    subject: cutBeforeSecret(subject, SAMPLE_LIMITS.subject),
    from: { ...(name && { name: cutText(name, SAMPLE_LIMITS.name) }), email: cutText(email, SAMPLE_LIMITS.email) },
    text: cutBeforeSecret(words || wholeWordsOf(snippet), MAX_LABEL_SAMPLE_TEXT)
  }
}

export function addressForAi({ name, email }: MailAddress): MailAddress {
  return {
    ...(name !== undefined && { name: cutText(name, AI_MAIL_LIMITS.address) }),
    email: cutText(email, AI_MAIL_LIMITS.address)
  }
}

export function addressesForAi(addresses: readonly MailAddress[]): readonly MailAddress[] {
  return addresses.slice(0, AI_MAIL_LIMITS.recipients).map(addressForAi)
}

/**
 * The copy is spread first, so that the cut fields after it replace its own. An empty location
 * adds nothing here, and the copy's empty one stays.
 */
export function invitationForAi(invitation: CalendarInvite): CalendarInvite {
  const { uid, title, location, description, organizer, meetingUrl, method } = invitation
  return {
    ...invitation,
    uid: cutText(uid, AI_MAIL_LIMITS.id),
    title: line(title),
    method: cutText(method, AI_MAIL_LIMITS.inviteMethod),
    ...(location && { location: line(location) }),
    ...(description && { description: cutText(description, AI_MAIL_LIMITS.inviteDescription) }),
    ...(organizer && { organizer: addressForAi(organizer) }),
    ...(meetingUrl && { meetingUrl: line(meetingUrl) })
  }
}

/** An id that was cut would name no label, so such a label stays away. */
export function labelsForAi(labels: readonly SmartLabel[]): readonly SmartLabel[] {
  // Filtering comes before the slice, so a label that is left out takes no place from a usable
  // one. An id of exactly the limit's length still passes.
  return labels
    .filter(({ id }) => id !== '' && id.length <= AI_LABEL_LIMITS.id)
    .slice(0, AI_LABEL_LIMITS.count)
    .map(({ id, name, description, color }) => ({
      id,
      name: cutText(name, AI_LABEL_LIMITS.name),
      description: cutText(description, AI_LABEL_LIMITS.description),
      color
    }))
}

/** The user as the owner of this mailbox, or else of the first. */
export function userForAi(accountId?: string): { readonly userName: string; readonly userEmail: string } {
  const { accounts } = useApp.getState()
  // An id that finds no account is treated like no id. Below, an empty name gives way to the email
  // address, so userName is blank only if both are.
  const account = accountId === undefined ? undefined : accountById(accounts, accountId)
  const { name, email } = currentUser(account ? [account] : accounts)
  return {
    userName: cutText(name || email, AI_MAIL_LIMITS.userName),
    userEmail: cutText(email, AI_MAIL_LIMITS.address)
  }
}

function line(text: string): string {
  return cutText(text, AI_MAIL_LIMITS.line)
}
