/*
 * Answers three requests from the page: to send a message, to note how far a draft has got, and to
 * reply to an invitation. Both kinds of delivery run inside `sends.during`, so the program counts
 * as busy until they settle. Each picks Gmail or SMTP with `chooseGmailApi`, and only what leaves
 * by SMTP is handed to `sentCopies` for the Sent folder. Whatever can be refused without a
 * server's answer is refused before the credentials are fetched or, at the latest, before the
 * message goes out.
 */
import { z } from 'zod'
import { IPC } from '../../../bridge/channels.ts'
import type { OutgoingAttachment, RsvpRequest, SendRequest, SendResult } from '../../../bridge/mail.ts'
import {
  MAX_COMPOSE_ATTACHMENT_BYTES,
  MAX_COMPOSE_ATTACHMENTS,
  TOO_LARGE_TOTAL_MESSAGE,
  TOO_MANY_FILES_MESSAGE
} from '../../../shared/attachment-limits.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import type { TrustedIpc } from '../../shell/trusted-ipc.ts'
import { chooseGmailApi } from '../choose-transport.ts'
import type { MailServices } from '../mail-services.ts'
import { NOT_AN_INVITATION_MESSAGE } from '../message/invitation-reply.ts'
import { register } from '../register-request.ts'
import { requestIdSchema, rsvpRequestSchema, sendRequestSchema, totalBytes } from '../request-schemas.ts'
import { forwardedFiles } from './forwarded-files.ts'
import { watchLine } from './watch-line.ts'

const FOREIGN_THREAD_MESSAGE = 'This account cannot use a Gmail thread identifier.'

const sendingNoteSchema = z.tuple([requestIdSchema, z.enum(['begun', 'done', 'trouble'])])

export function registerSendingRequests(ipc: TrustedIpc, services: MailServices): void {
  const { sends } = services
  register(ipc, IPC.mailSend, z.tuple([sendRequestSchema]), ([request]) =>
    sends.during((onProgress) => send(services, request, onProgress))
  )
  // A draft keeps the program busy from `begun` until `done` or `trouble`, independently of the
  // delivery counted above.
  register(ipc, IPC.mailNoteSending, sendingNoteSchema, ([draftId, state]) => sends.noteDraft(draftId, state))
  register(ipc, IPC.mailRsvp, z.tuple([rsvpRequestSchema]), ([request]) =>
    sends.during(() => answerInvitation(services, request))
  )
}

async function send(
  services: MailServices,
  { accountId, attachments = [], forwarded, ...request }: SendRequest,
  onProgress: () => void
): Promise<SendResult> {
  const { accounts, sentCopies, smtp, gmail } = services
  const account = accounts.get(accountId)
  const takenAlong = forwarded ? await forwardedFiles(services, forwarded, onProgress) : []
  // Checked only after the forwarded files have been fetched, because their real sizes count
  // towards the limits.
  const mail = { ...request, attachments: withinLimits([...takenAlong, ...attachments]) }
  const credential = await accounts.getCredentials(accountId)
  if (chooseGmailApi(account)) {
    // `gmail.send` is given no `onProgress`, so `watchLine` compares a counter every second and
    // reports movement in its place. Without that, a wait with a stall limit could give up on an
    // upload that is still moving.
    return (await watchLine(services, account, onProgress, () => gmail.send(account, credential, mail))).result
  }

  if (mail.gmailThreadId !== undefined) throw new UserFacingError(FOREIGN_THREAD_MESSAGE)
  const { result, raw } = await smtp.send(account, credential, mail, onProgress)
  // Awaited within `during`, so the program stays busy until the attempt to write the copy to disk
  // is over.
  await sentCopies.keep(accountId, result.messageId, raw)
  return result
}

async function answerInvitation(
  { accounts, sentCopies, smtp, gmail }: MailServices,
  { accountId, invite, status, attendee, gmailThreadId }: RsvpRequest
): Promise<void> {
  // Spaces and case don't matter: `request ` passes, `CANCEL` is refused.
  if (invite.method.trim().toUpperCase() !== 'REQUEST') throw new UserFacingError(NOT_AN_INVITATION_MESSAGE)
  const account = accounts.get(accountId)
  const viaGmail = chooseGmailApi(account)
  if (!viaGmail && gmailThreadId !== undefined) throw new UserFacingError(FOREIGN_THREAD_MESSAGE)
  const sender = viaGmail ? gmail : smtp
  const credential = await accounts.getCredentials(accountId)
  const { result, raw } = await sender.sendInviteReply(account, credential, invite, status, attendee)
  if (!viaGmail) await sentCopies.keep(accountId, result.messageId, raw)
}

/** Forwarded and attached files count together. */
function withinLimits(files: readonly OutgoingAttachment[]): readonly OutgoingAttachment[] {
  if (files.length > MAX_COMPOSE_ATTACHMENTS) throw new UserFacingError(TOO_MANY_FILES_MESSAGE)
  // A total of exactly the limit still passes.
  if (totalBytes(files) > MAX_COMPOSE_ATTACHMENT_BYTES) throw new UserFacingError(TOO_LARGE_TOTAL_MESSAGE)
  return files
}
