import type {
  FetchOlderRequest,
  FetchOlderResult,
  FlagChange,
  MessageReference,
  MoveRequest,
  OutgoingAttachment,
  RsvpStatus,
  SendRequest,
  SendResult,
  SyncRequest,
  SyncResult
} from '../../bridge/mail.ts'
import type { MailAddress } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { CalendarInvite, MailFolder } from '../../shared/mail-message.ts'
import type { MailCredential } from '../accounts/credentials.ts'
import type { RequestSender } from '../shell/trusted-ipc.ts'

/** One way to an account's mail: IMAP or the Gmail API. A request goes to the one that its account uses. */
export interface MailTransport {
  /** Resolves when the server accepts the sign-in. */
  verify(account: MailAccount, credential: MailCredential): Promise<void>
  listFolders(accountId: string): Promise<MailFolder[]>
  sync(request: SyncRequest): Promise<SyncResult>
  fetchOlder(request: FetchOlderRequest): Promise<FetchOlderResult>
  /** The whole message as the server holds it; one above `maxBytes` is refused before its download. */
  fetchSource(message: MessageReference, maxBytes: number, signal?: AbortSignal): Promise<Uint8Array>
  move(request: MoveRequest): Promise<void>
  /** Closes what is open, so that later work signs in anew. */
  disconnect(accountId: string): Promise<void>
  /** Refuses the account from now on and closes what it has open. */
  removeAccount(accountId: string): Promise<void>
  shutdown(): Promise<void>
}

/** A message of the user's with all its files gathered. */
export interface OutgoingMail
  extends Pick<
    SendRequest,
    'messageId' | 'to' | 'cc' | 'bcc' | 'subject' | 'html' | 'text' | 'inReplyTo' | 'references' | 'gmailThreadId'
  > {
  readonly attachments: readonly OutgoingAttachment[]
}

export interface Delivery {
  readonly result: SendResult
  /** The message as it belongs into the Sent folder. */
  readonly raw: Uint8Array
}

/** Sends an account's mail. */
export interface MailSender {
  send(account: MailAccount, credential: MailCredential, mail: OutgoingMail): Promise<Delivery>
  sendInviteReply(
    account: MailAccount,
    credential: MailCredential,
    invite: CalendarInvite,
    status: RsvpStatus,
    attendee: MailAddress
  ): Promise<Delivery>
}

export interface GmailApi extends MailTransport, MailSender {
  setFlags(accountId: string, folder: string, gmailMessageIds: readonly string[], change: FlagChange): Promise<void>
}

/** One file of a message, under a name that is safe to write. */
export type AttachmentFile = OutgoingAttachment

type Page = RequestSender['sender']

export interface AttachmentActions {
  preview(file: AttachmentFile, page: Page): Promise<void>
  /** The path that the user chose, or null when the dialog was closed. */
  save(file: AttachmentFile, page: Page): Promise<string | null>
}
