import type { MailBody } from '../../../bridge/mail.ts'
import { cutText } from '../../../shared/text.ts'
import { inlineImages, writeImagesInto } from './inline-images.ts'
import { MAX_BODY_CHARS, type ParsedMessage } from './parse-source.ts'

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

/** Where a part came as HTML alone, the rest of the text, often just a list's footer, must not pass for the mail. */
function wholeText({ text = '', textConversionError }: ParsedMessage): string {
  return textConversionError ? '' : text
}
