/*
 * Registers the requests that list folders, sync them, fetch older mail, set flags and move
 * messages. A handler receives arguments already described by a schema, finds out from the account
 * whether its mail goes over IMAP or the Gmail API, and passes the work to that service.
 * Identifiers and cursors differ between the two, so several handlers check that a request carries
 * the right kind before passing it on.
 */
import { z } from 'zod'
import { IPC } from '../../bridge/channels.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import { byForm } from '../requests/arguments.ts'
import type { TrustedIpc } from '../shell/trusted-ipc.ts'
import { chooseGmailApi } from './choose-transport.ts'
import { type MailServices, transportOf } from './mail-services.ts'
import { register } from './register-request.ts'
import {
  accountIdSchema,
  fetchOlderRequestSchema,
  flagChangeSchema,
  folderSchema,
  gmailMessageIdsSchema,
  messageIdSchema,
  moveRequestSchema,
  syncRequestSchema,
  uidsSchema,
  uidValiditySchema
} from './request-schemas.ts'

const NEEDS_UIDS_MESSAGE = 'This account needs IMAP message identifiers.'

/**
 * The optional last element is the UIDVALIDITY the UIDs belong to. The Gmail form has no such
 * element, as its ids do not depend on a folder.
 */
const flagsByUidSchema = z.tuple([
  accountIdSchema,
  folderSchema,
  uidsSchema,
  flagChangeSchema,
  uidValiditySchema.optional()
])

const flagsByGmailIdSchema = z.tuple([
  accountIdSchema,
  folderSchema,
  z.strictObject({ gmailMessageIds: gmailMessageIdsSchema }),
  flagChangeSchema
])

/**
 * The third argument alone picks the form: `[4, 7]` is checked as UIDs, and whatever is not an
 * array is checked as Gmail ids.
 */
const flagsSchema = byForm<z.infer<typeof flagsByUidSchema | typeof flagsByGmailIdSchema>>((args) =>
  Array.isArray(args[2]) ? flagsByUidSchema : flagsByGmailIdSchema
)

/** Reading folders and changing what is in them. */
export function registerFolderRequests(ipc: TrustedIpc, services: MailServices): void {
  const { accounts, imap, gmail } = services

  register(ipc, IPC.mailListFolders, z.tuple([accountIdSchema]), ([accountId]) => {
    return transportOf(services, accounts.get(accountId)).listFolders(accountId)
  })

  register(ipc, IPC.mailSync, z.tuple([syncRequestSchema]), ([request]) => {
    if (chooseGmailApi(accounts.get(request.accountId))) return gmail.sync(request)
    // Absent is not empty: an empty list, too, was written for the other transport.
    if (request.gmailHistoryId !== undefined || request.reconcileGmailMessageIds !== undefined) {
      throw new UserFacingError('This account needs an IMAP sync cursor.')
    }
    return imap.sync(request)
  })

  register(ipc, IPC.mailFetchOlder, z.tuple([fetchOlderRequestSchema]), ([request]) => {
    const { accountId, folder, uidValidity, beforeUid, gmailPageToken } = request
    if (!chooseGmailApi(accounts.get(accountId))) {
      // UIDs start at 1, so a `beforeUid` of 0 can only come from a Gmail cursor.
      if (gmailPageToken === undefined && beforeUid >= 1) return imap.fetchOlder(request)
      throw new UserFacingError('This account needs an IMAP history cursor.')
    }
    // Gmail cursors have 0 in both fields. One with, say, `beforeUid` 240 was made over IMAP. It
    // gets an empty page with `reset` set instead of an error, and `exhausted` stays false because
    // nothing was searched.
    if (uidValidity === 0 && beforeUid === 0) return gmail.fetchOlder(request)
    return { accountId, folder, uidValidity: 0, oldestUid: 0, messages: [], exhausted: false, reset: true }
  })

  register(ipc, IPC.mailSetFlags, flagsSchema, ([accountId, folder, messages, change, uidValidity]) => {
    // An array has no such key, so this test separates the two forms that `flagsSchema` lets
    // through.
    if (!('gmailMessageIds' in messages)) {
      if (!chooseGmailApi(accounts.get(accountId)))
        return imap.setFlags(accountId, folder, messages, change, uidValidity)
      throw new UserFacingError(
        'Gmail flag changes need the server message identifiers. Sync the account and try again.'
      )
    }
    if (!chooseGmailApi(accounts.get(accountId))) throw new UserFacingError(NEEDS_UIDS_MESSAGE)
    return gmail.setFlags(accountId, folder, messages.gmailMessageIds, change)
  })

  register(ipc, IPC.mailMarkAnswered, z.tuple([accountIdSchema, messageIdSchema]), async ([accountId, messageId]) => {
    // Gmail keeps no such flag.
    if (chooseGmailApi(accounts.get(accountId))) return
    // The caller knows only the Message-ID, so the folder and UID are looked up first. The
    // UIDVALIDITY found goes along, so the flag cannot land on another message if the folder is
    // remade in between. When nothing is found, the request ends without an error.
    const found = await imap.findMessage(accountId, messageId)
    if (found) await imap.setFlags(accountId, found.folder, [found.uid], { answered: true }, found.uidValidity)
  })

  register(ipc, IPC.mailMove, z.tuple([moveRequestSchema]), ([request]) => {
    const { accountId, uids, gmailMessageIds } = request
    if (!chooseGmailApi(accounts.get(accountId))) {
      if (gmailMessageIds === undefined) return imap.move(request)
      throw new UserFacingError(NEEDS_UIDS_MESSAGE)
    }
    // Gmail ids mixed with UIDs are refused as well, since the UIDs would mean nothing to Gmail.
    if (gmailMessageIds !== undefined && uids.length === 0) return gmail.move(request)
    throw new UserFacingError('Gmail moves need the server message identifiers. Sync the account and try again.')
  })
}
