import type { MailAccount } from '../../shared/mail-account.ts'
import type { AttachmentMeta, MailMessage } from '../../shared/mail-message.ts'
import { referencesOfReply, trimReferences } from '../../shared/trim-references.ts'
import { textToHtml } from '../kit/html-text.ts'
import { formatAddress } from '../kit/people.ts'
import { visibleAttachments } from '../kit/visible-attachments.ts'
import { newId } from '../state/new-id.ts'
import { INBOX } from '../store/mail-identity.ts'
import type { ReplyDraft } from '../store/reply-draft.ts'
import { forwardSubject, replySubject } from '../store/subjects.ts'
import type { ComposeDraft, ForwardedFile } from './compose-draft.ts'
import { embeddedPictures } from './files/embedded-pictures.ts'
import { pickWithinLimits } from './files/pick-within-limits.ts'
import { quotedMessage } from './quote.ts'
import { ownAddressesFor, type Recipients, replyRecipients } from './recipients/reply-recipients.ts'

/** Smaller pictures are logos and icons, which nobody wants as files. */
const ICON_BYTES = 10 * 1024

export function createDraft(accountId: string): ComposeDraft {
  return {
    id: newId('draft'),
    mode: 'new',
    accountId,
    to: '',
    cc: '',
    bcc: '',
    showCc: false,
    showBcc: false,
    subject: '',
    html: '',
    text: '',
    attachments: [],
    style: 'friendly',
    language: 'auto'
  }
}

interface ReplyOptions {
  readonly accounts: readonly MailAccount[]
  /** Answer everyone whom the mail names. */
  readonly all: boolean
}

/** The mail must come with its body. */
export function createReply(accountId: string, mail: MailMessage, options: ReplyOptions): ComposeDraft {
  return {
    ...createDraft(accountId),
    mode: 'reply',
    ...recipientsOf(accountId, mail, options),
    subject: replySubject(mail.subject),
    ...sourceFields(mail),
    inReplyTo: mail.messageId,
    references: referencesOfReply(mail),
    ...(mail.gmailThreadId && mail.accountId === accountId && { gmailThreadId: mail.gmailThreadId })
  }
}

/** Whether the draft is this reply, and nothing has been written into it yet. */
export function isUntouchedReply(draft: ComposeDraft, mail: MailMessage, options: ReplyOptions): boolean {
  const { to, cc } = recipientsOf(draft.accountId, mail, options)
  const begun = draft.text.trim() !== '' || draft.attachments.length > 0
  return draft.mode === 'reply' && draft.sourceMailId === mail.id && draft.to === to && draft.cc === cc && !begun
}

/** The mail must come with its body. */
export function createForward(accountId: string, mail: MailMessage): ComposeDraft {
  const { folder, uid, uidValidity, messageId, gmailMessageId } = mail
  return {
    ...createDraft(accountId),
    mode: 'forward',
    subject: forwardSubject(mail.subject),
    ...sourceFields(mail),
    ...filesToForward(mail),
    forwardOf: {
      accountId: mail.accountId,
      folder,
      uid,
      uidValidity,
      messageId,
      ...(gmailMessageId && { gmailMessageId })
    }
  }
}

/** A reply from the queue. The mail that it answers may no longer be stored. */
export function createQueuedReply(accountId: string, reply: ReplyDraft, mail: MailMessage | undefined): ComposeDraft {
  return {
    ...createDraft(accountId),
    mode: 'reply',
    ...recipientFields(reply),
    subject: replySubject(reply.subject),
    html: textToHtml(reply.text),
    text: reply.text,
    ...(mail && sourceFields(mail)),
    inReplyTo: reply.messageId,
    references: trimReferences(reply.references),
    ...(mail?.gmailThreadId && mail.accountId === accountId && { gmailThreadId: mail.gmailThreadId }),
    replyDraftId: reply.id,
    aiReply: true
  }
}

function recipientsOf(
  accountId: string,
  mail: MailMessage,
  { accounts, all }: ReplyOptions
): ReturnType<typeof recipientFields> {
  // What another mailbox holds is answered as if it had come to this one: it may have sent it.
  const received = mail.accountId === accountId ? mail : { ...mail, accountId, folder: INBOX }
  return recipientFields(replyRecipients(received, ownAddressesFor(received, accounts), all))
}

function recipientFields({ to, cc }: Recipients): Pick<ComposeDraft, 'to' | 'cc' | 'showCc'> {
  return { to: to.map(formatAddress).join(', '), cc: cc.map(formatAddress).join(', '), showCc: cc.length > 0 }
}

function sourceFields(mail: MailMessage): Pick<ComposeDraft, 'sourceMailId' | 'quoted'> {
  return { sourceMailId: mail.id, quoted: quotedMessage(mail) }
}

/** The quote is text, so the pictures that stood in it go as files, as far as the real ones leave room. */
function filesToForward(mail: MailMessage): Pick<ComposeDraft, 'attachments' | 'missingFiles'> {
  const files = visibleAttachments(mail)
  const attached = mail.attachments.filter((each) => !files.includes(each)).map(forwardedFile)
  const pictures = [...attached, ...embeddedPictures(mail)].filter(({ size }) => size >= ICON_BYTES)
  const { accepted } = pickWithinLimits(pictures, files, ({ filename }) => filename)
  const missingFiles = pictures.filter((each) => !accepted.includes(each)).map(({ filename }) => filename)
  return {
    attachments: [...files.map(forwardedFile), ...accepted],
    ...(missingFiles.length > 0 && { missingFiles })
  }
}

function forwardedFile({ id, filename, contentType, size }: AttachmentMeta): ForwardedFile {
  return { id: newId('att'), kind: 'forwarded', filename, contentType, size, attachmentId: id }
}
