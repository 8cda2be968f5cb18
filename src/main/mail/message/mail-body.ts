import type { MailBody } from '../../../bridge/mail.ts'
import { htmlToText } from '../../../shared/html-to-text.ts'
import { cutText } from '../../../shared/text.ts'
import { inlineImages, writeImagesInto } from './inline-images.ts'
import { MAX_BODY_CHARS, type ParsedMessage } from './parse-source.ts'

const READABLE_HTML_CHARS = 64 * 1024

/** The message as it is read, with its images written into the HTML. */
export function toMailBody(message: ParsedMessage): MailBody {
  const html = message.html || ''
  const text = wholeText(message)
  return {
    ...(/\S/.test(html) && {
      html: cutText(writeImagesInto(html, inlineImages(message.attachments)), MAX_BODY_CHARS)
    }),
    ...(/\S/.test(text) && { text: cutText(text, MAX_BODY_CHARS) })
  }
}

/** The message's words for rules that look for some: its text, or else the beginning of its HTML as text. */
export function readableText(message: ParsedMessage): string {
  const text = wholeText(message)
  return /\S/.test(text) ? text : htmlToText((message.html || '').slice(0, READABLE_HTML_CHARS))
}

/** Where a part came as HTML alone, the rest of the text, often just a list's footer, must not pass for the mail. */
function wholeText({ text = '', textConversionError }: ParsedMessage): string {
  return textConversionError ? '' : text
}
