/*
 * Answers requests for parts of a message by downloading its whole source and letting the parser
 * pool take out what was asked for. Files go through a small memory of the latest message, and are
 * then previewed or saved. Inline content is downloaded afresh each time, but can be cancelled by
 * its request id.
 */
import { basename } from 'node:path'
import { z } from 'zod'
import { IPC } from '../../bridge/channels.ts'
import type { MessageReference } from '../../bridge/mail.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import { assertMessageReference } from './choose-transport.ts'
import { MAX_ATTACHMENT_MESSAGE_BYTES } from './limits.ts'
import { type MailServices, transportOf } from './mail-services.ts'
import { parsers } from './parsing/parser-pool.ts'
import { register } from './register-request.ts'
import { attachmentRequestSchema, inlineContentRequestSchema, requestIdSchema } from './request-schemas.ts'

/**
 * Counted from the latest file request, since each one restarts the timer.
 */
const SOURCE_KEPT_MS = 2 * 60_000

/** What is taken out of a message long after its sync: files, large bodies, inline images. */
export function registerAttachmentRequests(ipc: TrustedIpc, services: MailServices): void {
  // Shared by the two inline handlers below: one enters its controller under the request id, the
  // other looks it up to abort it.
  const inlineDownloads = new Map<string, AbortController>()
  const sourceForFiles = keepLatestSource(services)

  register(ipc, IPC.mailAttachment, z.tuple([attachmentRequestSchema]), async ([request], page) => {
    const { attachments } = services
    // Checked first, so that nothing is downloaded when there is no way to open or save it.
    if (!attachments) throw new UserFacingError('Attachments can only be opened in the desktop app.')
    const file = await parsers.read('attachment', await sourceForFiles(request), request.attachmentId)
    if (request.action === 'preview') {
      await attachments.preview(file, page)
      return { status: 'previewed' }
    }
    const path = await attachments.save(file, page)
    // A null path counts as cancelled. The page learns the file's name only, not the folder it was
    // saved in.
    return path === null ? { status: 'cancelled' } : { status: 'saved', savedAs: basename(path) }
  })

  register(ipc, IPC.mailInlineContent, z.tuple([inlineContentRequestSchema]), async ([request]) => {
    const { requestId } = request
    const download = new AbortController()
    // Entered before the download starts, so a cancel can reach it from then on. The signal goes
    // to the download alone; parsing that has begun isn't stopped by it.
    if (requestId !== undefined) inlineDownloads.set(requestId, download)
    try {
      return await parsers.read('inlineContent', await downloadSource(services, request, download.signal), request)
    } finally {
      // A later request may have taken the id over.
      if (requestId !== undefined && inlineDownloads.get(requestId) === download) inlineDownloads.delete(requestId)
    }
  })

  register(ipc, IPC.mailCancelInlineContent, z.tuple([requestIdSchema]), ([requestId]) => {
    // An id that is unknown or already finished is ignored.
    inlineDownloads.get(requestId)?.abort()
  })
}

/** Whoever looks at one of twenty photos looks at the next: they come in one message, which is downloaded once. */
function keepLatestSource(services: MailServices): (message: MessageReference) => Promise<Uint8Array> {
  let latest: { readonly key: string; readonly source: Uint8Array } | null = null
  let timer: NodeJS.Timeout | undefined
  return async (message) => {
    const { accountId, folder, uidValidity, uid, gmailMessageId } = message
    // An array in JSON keeps the fields apart: uidValidity 1 with uid 23 and uidValidity 12 with
    // uid 3 would both read 123 if simply joined.
    const key = JSON.stringify([accountId, folder, uidValidity, uid, gmailMessageId])
    // If the download fails, the lines below don't run, and the message kept before stays with its
    // timer.
    const source = latest?.key === key ? latest.source : await downloadSource(services, message)
    latest = { key, source }
    clearTimeout(timer)
    // `unref` lets the process exit without waiting for this timer.
    timer = setTimeout(() => (latest = null), SOURCE_KEPT_MS).unref()
    // The parser keeps what it is given.
    return new Uint8Array(source)
  }
}

/** The whole message, from whichever way its account is read. */
export function downloadSource(
  services: MailServices,
  message: MessageReference,
  signal?: AbortSignal
): Promise<Uint8Array> {
  const account = services.accounts.get(message.accountId)
  // Checked against the account before its transport is asked for anything.
  assertMessageReference(account, message)
  return transportOf(services, account).fetchSource(message, MAX_ATTACHMENT_MESSAGE_BYTES, signal)
}
