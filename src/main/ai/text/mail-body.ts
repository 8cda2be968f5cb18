import { htmlToText, isHtmlSource, normalizeWhitespace } from '../../../shared/html-to-text.ts'
import { cutText } from '../../../shared/text.ts'
import { withoutPictureData } from '../../../shared/web-links.ts'
import { withinBudget, withoutHiddenElements } from './visible-html.ts'

const MAX_RAW_TEXT_CHARS = 200_000
const MAX_RAW_HTML_CHARS = 400_000

export interface MailBodies {
  readonly text?: string
  readonly html?: string
}

export interface MailWords {
  readonly text: string
  /** Whether anything of the mail was left out. */
  readonly truncated: boolean
}

/** A mail's words as plain text, secrets and all: for rules that run on this computer, and for `promptBody`. */
export function rawBody({ text = '', html = '' }: MailBodies): MailWords {
  if (isHtmlSource(text)) return wordsOfHtml(text, MAX_RAW_TEXT_CHARS)
  const read = cutText(text, MAX_RAW_TEXT_CHARS)
  if (!/\S/.test(read)) return wordsOfHtml(html, MAX_RAW_HTML_CHARS)
  return { text: normalizeWhitespace(read), truncated: read.length < text.length }
}

function wordsOfHtml(html: string, max: number): MailWords {
  const markup = withoutPictureData(html)
  const read = withinBudget(cutText(markup, max))
  return { text: htmlToText(withoutHiddenElements(read)), truncated: read.length < markup.length }
}

const INVITATION_WORDS =
  /\bBEGIN:VCALENDAR\b|\binvited you to\b|invitation:|\bjoin (?:the )?(?:zoom|teams|google meet|webex) meeting\b|邀请您参加|会议邀请/i

export function looksLikeInvite(text: string): boolean {
  return INVITATION_WORDS.test(text)
}
