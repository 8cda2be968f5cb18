/*
 * Builds the request that sends a draft. The three address fields are parsed from typed text, the
 * quoted mail is appended to the HTML and the plain text alike so that both say the same, and the
 * attachments are split by kind. Optional fields are spread in only when they hold something, so
 * an absent one has no key at all.
 */
import type { ForwardedAttachments, OutgoingAttachment, SendRequest } from '../../../bridge/mail.ts'
import { parseAddressList } from '../../kit/people.ts'
import type { ComposeDraft } from '../compose-draft.ts'
import { quoteHtml, quoteText } from '../quote.ts'
import { outgoingHtml } from './outgoing-html.ts'

/** The draft as the mail server gets it. */
export function sendRequest(draft: ComposeDraft): SendRequest {
  const { accountId, messageId, subject, html, text, quoted, mode, inReplyTo, references, gmailThreadId } = draft
  return {
    accountId,
    ...(messageId && { messageId }),
    to: parseAddressList(draft.to).addresses,
    cc: parseAddressList(draft.cc).addresses,
    bcc: parseAddressList(draft.bcc).addresses,
    subject,
    html: outgoingHtml(html) + quoteHtml(quoted, mode),
    text: text + quoteText(quoted),
    ...(inReplyTo && { inReplyTo }),
    ...(references && { references }),
    ...(gmailThreadId && { gmailThreadId }),
    ...outgoingAttachments(draft)
  }
}

/** Picked files go along with their bytes; of forwarded ones the main process fetches those that are left. */
function outgoingAttachments({
  attachments,
  forwardOf
}: Pick<ComposeDraft, 'attachments' | 'forwardOf'>): Pick<SendRequest, 'attachments' | 'forwarded'> {
  // An empty or a one-item array per attachment filters and narrows the type in one pass.
  const files = attachments.flatMap((attachment): OutgoingAttachment[] => {
    if (attachment.kind !== 'file') return []
    const { filename, contentType, content } = attachment
    return [{ filename, contentType, content }]
  })
  const attachmentIds = attachments.flatMap((attachment) =>
    attachment.kind === 'forwarded' ? [attachment.attachmentId] : []
  )
  // Once the user has removed every forwarded attachment, nothing is left to fetch and the key is
  // dropped.
  const forwarded: ForwardedAttachments | undefined =
    forwardOf && attachmentIds.length > 0 ? { ...forwardOf, attachmentIds } : undefined
  return { ...(files.length > 0 && { attachments: files }), ...(forwarded && { forwarded }) }
}
