import MailComposer from 'nodemailer/lib/mail-composer'
import type { OutgoingAttachment, SendRequest } from '../../../bridge/mail.ts'
import type { MailAddress } from '../../../shared/email-address.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { asBuffer } from './as-buffer.ts'

export interface OutgoingMessage
  extends Pick<SendRequest, 'messageId' | 'to' | 'cc' | 'bcc' | 'subject' | 'text' | 'inReplyTo' | 'references'> {
  /** Empty for a message in plain text. */
  readonly html?: string
  readonly attachments?: readonly OutgoingAttachment[]
  readonly calendar?: { readonly method: string; readonly content: string }
}

export interface ComposedMessage {
  readonly messageId: string
  /** Everyone who gets the message, hidden recipients included. */
  readonly recipients: readonly string[]
  /** As it travels: without a word of its hidden recipients. */
  readonly wire: Buffer
  /** As the sender keeps it. */
  readonly sentCopy: Buffer
}

/** Writes a message of the account's. */
export async function composeMessage(
  { displayName, email }: Pick<MailAccount, 'displayName' | 'email'>,
  message: OutgoingMessage,
  now: number
): Promise<ComposedMessage> {
  const { messageId, to, cc, bcc, subject, text, html, inReplyTo, references, attachments, calendar } = message
  const node = new MailComposer({
    ...(messageId && { messageId }),
    from: { name: displayName, address: email },
    to: to.map(recipient),
    cc: cc.map(recipient),
    bcc: bcc.map(recipient),
    subject,
    text,
    ...(html && { html }),
    ...(inReplyTo && { inReplyTo }),
    ...(references?.length && { references: [...references] }),
    ...(calendar && { icalEvent: calendar }),
    ...(attachments?.length && { attachments: attachments.map(attached) }),
    date: new Date(now),
    // What is typed has bare newlines, which some servers refuse in the copy for the Sent folder.
    newline: 'windows',
    // Everything comes from memory: no text from outside may make the composer read a file or an address.
    disableFileAccess: true,
    disableUrlAccess: true
  }).compile()

  const recipients = node.getEnvelope().to
  if (recipients.length === 0) throw new UserFacingError('Add at least one recipient.')
  return { messageId: node.messageId(), recipients, ...(await buildBoth(node)) }
}

/** Both forms come from one node, so that ids, date and boundaries agree. */
async function buildBoth(
  node: ReturnType<MailComposer['compile']>
): Promise<Pick<ComposedMessage, 'wire' | 'sentCopy'>> {
  try {
    const wire = await node.build()
    node.keepBcc = true
    return { wire, sentCopy: await node.build() }
  } catch (cause) {
    throw new UserFacingError('The message could not be prepared for sending.', { cause })
  }
}

function recipient({ name = '', email }: MailAddress): { name: string; address: string } {
  return { name, address: email }
}

/** Without a type, the composer picks one by the file's name. Left to itself, it would put an attached mail inline. */
function attached({ filename, contentType, content }: OutgoingAttachment) {
  // Neither Windows nor the composer knows the photos of phones, which would arrive as mere files.
  const [, photo] = /\.(hei[cf])$/i.exec(filename) ?? []
  const type = contentType || (photo && `image/${photo.toLowerCase()}`)
  // So saved web pages are called. The composer would take them for parts of the letter, and leave them out.
  const ofFile = type?.replace(/^multipart\/(?:x-)?/i, 'application/x-')
  return {
    filename,
    content: asBuffer(content),
    contentDisposition: 'attachment',
    ...(ofFile && { contentType: ofFile })
  }
}
