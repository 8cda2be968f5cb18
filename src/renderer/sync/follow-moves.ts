import type { MoveTarget } from '../../bridge/mail.ts'
import type { SpecialUse } from '../../shared/mail-message.ts'
import {
  type FolderReference,
  folderRole,
  hasFolderList,
  lacksFolder,
  listedFolders,
  loadFolders,
  mailboxFolders,
  useFolders
} from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { INBOX } from '../store/mail-identity.ts'
import { keepReferences, type OpenReferences, referencedMailIds } from '../store/remap-references.ts'
import { isAccountRemoved, usesGmailApi } from './configured-account.ts'
import { onMoved } from './move-messages.ts'
import { movedSince } from './move-revisions.ts'
import { pullFolder } from './pull-folder.ts'
import { syncAll } from './sync-all.ts'

/** Whoever clears an inbox moves many mails in a row; they are fetched together. */
const GATHERING_MS = 2000
/** One look at a folder ends after some hundred; one that brought so many may have left more. */
const MANY = 200
/** What a phone has put into any other folder is looked for in so many, those that were synced last. */
const MAX_SEARCHED = 10
/** Who has left longer ago was looked for then. */
const RECENT_MS = 60_000
const NOT_FILED: readonly (SpecialUse | undefined)[] = ['inbox', 'archive', 'sent', 'drafts', 'trash', 'junk']

/**
 * Fetches mail that the user has filed away, here or on a phone, from its new folder, which is otherwise synced only
 * while it is open. Or the assistant, the agents and the to-dos would have lost it until then. What goes back to the
 * inbox is missed there at once. The reader stays with the mail that it shows. Returns how to stop.
 */
export function followMovedMail(): () => void {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const followSoon = (accountId: string, target: MoveTarget) => {
    const key = JSON.stringify([accountId, target])
    clearTimeout(timers.get(key))
    timers.set(
      key,
      setTimeout(() => void follow(accountId, target), GATHERING_MS)
    )
  }
  const stops = [
    onMoved((accountId, target) => {
      if (isWanted(accountId, target)) followSoon(accountId, target)
    }),
    // No server tells where a phone has put it. What is wanted again has mostly been archived.
    db.onRowsChanged(({ deleted }) => {
      for (const accountId of thinnedInboxes(deleted)) followSoon(accountId, 'archive')
    }),
    keepReferences(openMail)
  ]
  return () => {
    for (const stop of stops) stop()
    for (const timer of timers.values()) clearTimeout(timer)
  }
}

/** The accounts whose inbox has lost mail that wasn't moved here. Gmail's API tells where its mail is. */
function thinnedInboxes(deletedIds: readonly string[]): readonly string[] {
  const elsewhere = deletedIds.filter((id) => !movedSince(id, 0))
  const accounts = useApp.getState().accounts.filter((account) => !usesGmailApi(account))
  return accounts.map(({ id }) => id).filter((id) => elsewhere.some((mailId) => mailId.startsWith(`${id}:${INBOX}:`)))
}

/** A to-do may have opened it while it was on its way. */
const openMail: OpenReferences = {
  mailIds: () => [useUi.getState().selectedMailId].filter((id) => id !== null),
  follow(replaced) {
    const copy = replaced.find(({ source }) => source.id === useUi.getState().selectedMailId)?.target
    if (copy) useUi.setState({ selectedMailId: copy.id })
  }
}

/** Nobody searches Spam and Trash, which are fetched when they are opened. They may be open already. */
function isWanted(accountId: string, target: MoveTarget): boolean {
  if (target !== 'junk' && target !== 'trash') return true
  const listed = listedFolders(useUi.getState().view, [accountId], useFolders.getState().lists)
  return listed.some(({ folder }) => folderRole(accountId, folder) === target)
}

function isInbox(target: MoveTarget): boolean {
  return target === 'inbox' || (typeof target === 'object' && target.path === INBOX)
}

/** The user is not told of a failure: the mail is safe on its server. */
async function follow(accountId: string, target: MoveTarget): Promise<void> {
  // Its own sync also tells of what is new.
  if (isInbox(target)) return syncAll({ rerunIfBusy: true, unasked: true })
  try {
    for (const folder of await foldersOf(accountId, target)) {
      while ((await pullFolder(folder, { rerunIfBusy: true })).length >= MANY);
    }
    if (target === 'archive') await searchFolders(accountId)
  } catch (error) {
    if (!isAccountRemoved(error)) console.error('[sync] could not fetch mail from where it was moved:', error)
  }
}

async function foldersOf(accountId: string, target: MoveTarget): Promise<readonly FolderReference[]> {
  if (typeof target !== 'string') return [{ accountId, folder: target.path }]
  if (!hasFolderList(accountId) || lacksFolder(accountId, target)) await loadFolders(accountId)
  return mailboxFolders(target, [accountId], useFolders.getState().lists)
}

/**
 * For mail that the archive didn't bring and that a to-do, a chat or a draft points at. Folders that were never opened
 * here stay so: one that is synced once has all its older mail fetched, too.
 */
async function searchFolders(accountId: string): Promise<void> {
  if (!(await isMissed(accountId))) return
  const states = await db.syncStates.where('accountId').equals(accountId).toArray()
  const filing = states.filter(({ folder }) => !NOT_FILED.includes(folderRole(accountId, folder)))
  for (const { folder } of filing.toSorted((a, b) => b.lastSyncAt - a.lastSyncAt).slice(0, MAX_SEARCHED)) {
    await pullFolder({ accountId, folder })
    if (!(await isMissed(accountId))) return
  }
}

async function isMissed(accountId: string): Promise<boolean> {
  const left = await db.mailMetadata.bulkGet([...(await referencedMailIds(db))])
  return left.some(
    (mail) => mail?.accountId === accountId && (mail.leftAt ?? 0) > Date.now() - RECENT_MS && !movedSince(mail.id, 0)
  )
}
