import { htmlToText, isHtmlSource, normalizeWhitespace } from '../../../shared/html-to-text.ts'
import { findCodes, MAX_CODE_SEARCH_CHARS } from '../../../shared/secrets/hide-codes.ts'
import { normalizeText } from '../../../shared/secrets/normalize-text.ts'
import { cutText } from '../../../shared/text.ts'
import { withoutPictureData } from '../../../shared/web-links.ts'
import { withinBudget, withoutHiddenElements } from './visible-html.ts'

const MAX_RAW_TEXT_CHARS = 200_000
const MAX_RAW_HTML_CHARS = 400_000

export interface MailBodies {
  readonly text?: string
  readonly html?: string
}

export interface PlainWords {
  readonly text: string
  /** Whether anything of the mail was left out. */
  readonly truncated: boolean
}

export interface MailWords extends PlainWords {
  /** What the mail as a whole shows to be sign-in codes, wherever in it they stand. */
  readonly codes: readonly string[]
}

interface MailHead {
  readonly subject: string
  readonly hasListUnsubscribe?: boolean
}

/** A mail's words, secrets and all, as `promptBody` takes them. */
export function rawBody(mail: MailBodies & MailHead): MailWords {
  return withCodes(plainWords(mail), mail)
}

export function withCodes(words: PlainWords, { subject, hasListUnsubscribe = false }: MailHead): MailWords {
  const plain = (text: string) => normalizeText(text, MAX_CODE_SEARCH_CHARS)
  return { ...words, codes: findCodes({ subject: plain(subject), text: plain(words.text), hasListUnsubscribe }) }
}

/** A mail's words as plain text: enough for rules that run on this computer. */
export function plainWords({ text = '', html = '' }: MailBodies): PlainWords {
  if (isHtmlSource(text)) return wordsOfHtml(text, MAX_RAW_TEXT_CHARS)
  const read = cutText(text, MAX_RAW_TEXT_CHARS)
  if (!/\S/.test(read)) return wordsOfHtml(html, MAX_RAW_HTML_CHARS)
  return { text: normalizeWhitespace(read), truncated: read.length < text.length }
}

function wordsOfHtml(html: string, max: number): PlainWords {
  const markup = withoutPictureData(html)
  const read = withinBudget(cutText(markup, max))
  return { text: htmlToText(withoutHiddenElements(read)), truncated: read.length < markup.length }
}

const INVITATION_WORDS =
  /\bBEGIN:VCALENDAR\b|\binvited you to\b|invitation:|\bjoin (?:the )?(?:zoom|teams|google meet|webex) meeting\b|邀请您参加|会议邀请/i

export function looksLikeInvite(text: string): boolean {
  return INVITATION_WORDS.test(text)
}
