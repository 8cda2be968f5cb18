import type { MailBody } from '../../../bridge/mail.ts'
import { htmlToText } from '../../../shared/html-to-text.ts'
import { inlineImages, writeImagesInto } from './inline-images.ts'
import type { ParsedMessage } from './parse-source.ts'

const READABLE_HTML_CHARS = 64 * 1024

/** The message as it is read, with its images written into the HTML. */
export function toMailBody({ html, text, attachments }: ParsedMessage): MailBody {
  return {
    ...(/\S/.test(html) && { html: writeImagesInto(html, inlineImages(attachments)) }),
    ...(/\S/.test(text) && { text })
  }
}

/** The message's words for rules that look for some: its text, or else the beginning of its HTML as text. */
export function readableText(message: ParsedMessage): string {
  return hasText(message) ? message.text : htmlToText(message.html.slice(0, READABLE_HTML_CHARS))
}

export function hasText({ text }: ParsedMessage): boolean {
  return /\S/.test(text)
}
