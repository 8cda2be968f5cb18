import { type MailBodies, type MailText, readMailText } from '../../../shared/mail-text.ts'
import { findCodes, MAX_CODE_SEARCH_CHARS } from '../../../shared/secrets/hide-codes.ts'
import { normalizeText } from '../../../shared/secrets/normalize-text.ts'

export interface MailWords extends MailText {
  /** What the mail as a whole shows to be sign-in codes, wherever in it they stand. */
  readonly codes: readonly string[]
}

interface MailHead {
  readonly subject: string
  readonly hasListUnsubscribe?: boolean
}

/** A mail's words, secrets and all, as `promptBody` takes them. */
export function rawBody(mail: MailBodies & MailHead): MailWords {
  return withCodes(readMailText(mail), mail)
}

export function withCodes(words: MailText, { subject, hasListUnsubscribe = false }: MailHead): MailWords {
  const plain = (text: string) => normalizeText(text, MAX_CODE_SEARCH_CHARS)
  return { ...words, codes: findCodes({ subject: plain(subject), text: plain(words.text), hasListUnsubscribe }) }
}

const INVITATION_WORDS =
  /\bBEGIN:VCALENDAR\b|\binvited you to\b|invitation:|\bjoin (?:the )?(?:zoom|teams|google meet|webex) meeting\b|邀请您参加|会议邀请/i

export function looksLikeInvite(text: string): boolean {
  return INVITATION_WORDS.test(text)
}
