import type { DigestRequest } from '../../../bridge/ai.ts'
import type { CategorizeInput } from '../../../shared/categorize.ts'
import type { SummaryLink } from '../../../shared/insight.ts'
import { type MailText, readMailText } from '../../../shared/mail-text.ts'
import { cutText } from '../../../shared/text.ts'
import { MAX_BODY_CHARS } from '../prompt-text.ts'
import { looksLikeInvite } from '../text/mail-body.ts'
import { extractMailLinks } from '../text/mail-links.ts'

/** What both kinds of digest read from a mail, once. */
export interface DigestMail {
  readonly words: MailText
  /** As much of the body as the program's own rules look at. */
  readonly text: string
  /** The same list numbers the links in the prompt and resolves the model's picks. */
  readonly links: readonly SummaryLink[]
  readonly facts: CategorizeInput
}

export function readDigestMail(mail: DigestRequest['mail']): DigestMail {
  const { from, subject, hasListUnsubscribe, calendar } = mail
  const words = readMailText(mail)
  const text = cutText(words.text, MAX_BODY_CHARS)
  const hasCalendarInvite = calendar !== undefined || looksLikeInvite(text)
  return {
    words,
    text,
    links: extractMailLinks(mail),
    facts: { from, subject, text, hasListUnsubscribe, hasCalendarInvite }
  }
}
