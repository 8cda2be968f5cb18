import {
  MAX_COMPOSE_ATTACHMENT_BYTES,
  MAX_COMPOSE_ATTACHMENTS,
  TOO_LARGE_TOTAL_MESSAGE,
  TOO_MANY_FILES_MESSAGE
} from '../../../shared/attachment-limits.ts'
import {
  MAX_OUTGOING_BODY_CHARS,
  MAX_OUTGOING_SUBJECT_CHARS,
  MAX_RECIPIENT_NAME_CHARS,
  MAX_RECIPIENTS
} from '../../../shared/send-rules.ts'
import { parseAddressList } from '../../kit/people.ts'
import type { ComposeDraft } from '../compose-draft.ts'
import { attachmentBytes } from '../files/pick-within-limits.ts'

/** Why the draft can't go out as it is, in a sentence for its writer. */
export function checkDraft(draft: ComposeDraft): string | undefined {
  return checkRecipients(draft) ?? checkContent(draft)
}

function checkRecipients({ to, cc, bcc }: ComposeDraft): string | undefined {
  const fields = Object.entries({ To: to, Cc: cc, Bcc: bcc }).map(([label, text]) => ({
    label,
    ...parseAddressList(text)
  }))
  const [invalid] = fields.flatMap(({ invalid }) => invalid)
  if (invalid !== undefined) return `Invalid address: ${invalid}`
  if (fields[0]?.addresses.length === 0) return 'Add at least one recipient.'
  const crowded = fields.find(({ addresses }) => addresses.length > MAX_RECIPIENTS)
  if (crowded) return `${crowded.label} can hold up to ${MAX_RECIPIENTS} recipients. Remove some and try again.`
  const people = fields.flatMap(({ addresses }) => addresses)
  const longName = people.find(({ name = '' }) => name.length > MAX_RECIPIENT_NAME_CHARS)
  return longName && `The name in front of ${longName.email} is too long. Shorten it and try again.`
}

function checkContent({ mode, subject, html, text, attachments }: ComposeDraft): string | undefined {
  if (subject.length > MAX_OUTGOING_SUBJECT_CHARS) {
    return `A subject can have up to ${MAX_OUTGOING_SUBJECT_CHARS} characters. Shorten it and try again.`
  }
  if (text.trim() === '' && attachments.length === 0 && mode !== 'forward') return 'The message is empty.'
  if (html.length > MAX_OUTGOING_BODY_CHARS) return 'The text is too long for one message. Attach it as a file.'
  if (attachments.length > MAX_COMPOSE_ATTACHMENTS) return TOO_MANY_FILES_MESSAGE
  return attachmentBytes(attachments) > MAX_COMPOSE_ATTACHMENT_BYTES ? TOO_LARGE_TOTAL_MESSAGE : undefined
}
