import { Dexie } from 'dexie'
import type { FetchOlderRequest } from '../../bridge/mail.ts'
import type { FolderReference } from '../mailbox/folders.ts'
import { accountById, useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { applyOlderResult } from '../store/apply-older-result.ts'
import { db } from '../store/database.ts'
import { folderKey, INBOX } from '../store/mail-identity.ts'
import { dueMissing } from '../store/missing-mail.ts'
import { type GmailCheckpoint, type ImapCheckpoint, isGmailCheckpoint, type SyncState } from '../store/sync-state.ts'
import { isAccountRemoved, usesGmailApi } from './configured-account.ts'
import { currentMoveRevision, movedSince } from './move-revisions.ts'
import { syncAll } from './sync-all.ts'
import { syncFolder } from './sync-folders.ts'

const OLDER_PAGE_SIZE = 50
/** What has given way to others may have brought next to nothing. */
const FILLS_THE_LIST = 20
/** With more of a folder's mail still missing, nobody goes further back unasked. */
const MAX_BEHIND = 200

interface Load {
  readonly accountId: string
  readonly added: Promise<number>
  /** It gives way to all else and may bring nothing, so the list doesn't show it. */
  readonly yields: boolean
}

const inFlight = new Map<string, Load>()
const listeners = new Set<() => void>()
let loadingKeys: ReadonlySet<string> = new Set()

/** The keys of the folders whose next page is on its way; the same set until that changes. */
export function olderMailLoads(): ReadonlySet<string> {
  return loadingKeys
}

export function subscribeOlderMailLoads(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

export function isLoadingOlderMail(accountId: string): boolean {
  return [...inFlight.values()].some((load) => load.accountId === accountId)
}

export async function hasOlderMailIn(folders: readonly FolderReference[]): Promise<boolean> {
  return (await openStates(folders)).length > 0
}

/** All folders of these accounts whose servers have more. */
export async function foldersWithOlderMail(accountIds: readonly string[]): Promise<FolderReference[]> {
  const states = await db.syncStates.where('accountId').anyOf(accountIds).toArray()
  return states.filter(isOpen).map(({ accountId, folder }) => ({ accountId, folder }))
}

/**
 * Loads the next page of each folder that has one. Fails only when nothing could be loaded for a reason that
 * the user doesn't know.
 */
export async function loadOlderMailIn(folders: readonly FolderReference[]): Promise<{ readonly added: number }> {
  const states = await openStates(folders)
  const results = await Promise.allSettled(states.map((state) => loadShared(state, false)))
  const failures: unknown[] = []
  let loaded = false
  let added = 0
  for (const [index, result] of results.entries()) {
    if (result.status === 'fulfilled') {
      loaded = true
      added += result.value
    } else if (!isAccountRemoved(result.reason)) {
      console.error('[older-mail]', states[index]?.accountId, result.reason)
      failures.push(result.reason)
    }
  }
  if (failures.length > 0 && !loaded) throw failures[0]
  return { added }
}

/** Loads one folder's next page while nobody waits for it. Answers how many messages are new. */
export async function loadOlderPage(folder: FolderReference): Promise<number> {
  const [state] = await openStates([folder])
  // Else a server that limits its rate would leave ever more behind.
  const isBehind = dueMissing(state?.missing, Date.now()).length > MAX_BEHIND
  return state && !isBehind ? loadShared(state, true) : 0
}

async function openStates(folders: readonly FolderReference[]): Promise<SyncState[]> {
  const states = await db.syncStates.bulkGet(folders.map(({ accountId, folder }) => [accountId, folder]))
  return states.filter((state) => state !== undefined).filter(isOpen)
}

/** A checkpoint of the other transport is left over from before a reconnect; its folder is no more. */
function isOpen(state: SyncState): boolean {
  const account = accountById(useApp.getState().accounts, state.accountId)
  return !state.olderExhausted && account !== undefined && usesGmailApi(account) === isGmailCheckpoint(state)
}

/** The list's footer and the idle backfill may want the same page. */
function loadShared({ accountId, folder }: SyncState, yields: boolean): Promise<number> {
  const key = folderKey(accountId, folder)
  const running = inFlight.get(key)
  if (running && (yields || !running.yields)) return running.added
  const load = async () => {
    const came = (await running?.added.catch(() => 0)) ?? 0
    return came >= FILLS_THE_LIST ? came : came + (await loadPage(accountId, folder, yields))
  }
  const added: Promise<number> = load().finally(() => {
    if (inFlight.get(key)?.added === added) inFlight.delete(key)
    publishLoads()
  })
  inFlight.set(key, { accountId, added, yields })
  publishLoads()
  return added
}

function publishLoads(): void {
  loadingKeys = new Set([...inFlight].filter(([, { yields }]) => !yields).map(([key]) => key))
  for (const listener of [...listeners]) listener()
}

async function loadPage(accountId: string, folder: string, idle: boolean): Promise<number> {
  const checkpoint = await db.syncStates.get([accountId, folder])
  if (!checkpoint || checkpoint.olderExhausted) return 0
  const request = await olderRequest(checkpoint)
  const moveRevision = currentMoveRevision()
  const result = await getBridge().mail.fetchOlder({ ...request, ...(idle && { idle }) })
  if (result.postponed) return 0
  if (result.reset) {
    await restart(checkpoint)
    return 0
  }
  const added = await applyOlderResult(db, result, {
    movedAway: (id) => movedSince(id, moveRevision),
    ...(isGmailCheckpoint(checkpoint) && { gmailCursor: cursorOf(checkpoint) })
  })
  return added.length
}

async function olderRequest(checkpoint: SyncState): Promise<FetchOlderRequest> {
  const { accountId, folder, uidValidity } = checkpoint
  const page = { accountId, folder, uidValidity, limit: OLDER_PAGE_SIZE }
  if (!isGmailCheckpoint(checkpoint)) return { ...page, beforeUid: await oldestKnownUid(checkpoint) }
  const { gmailPageToken } = checkpoint
  return { ...page, beforeUid: 0, ...(gmailPageToken !== undefined && { gmailPageToken }) }
}

function cursorOf({ gmailGeneration = 0, gmailPageToken }: GmailCheckpoint) {
  return { generation: gmailGeneration, ...(gmailPageToken !== undefined && { pageToken: gmailPageToken }) }
}

/** Where the walk has come, or where it begins. */
async function oldestKnownUid({ accountId, folder, oldestUid, highestUid }: ImapCheckpoint): Promise<number> {
  if (oldestUid !== undefined) return oldestUid
  const oldest = await db.messages
    .where('[accountId+folder+uid]')
    .between([accountId, folder, Dexie.minKey], [accountId, folder, Dexie.maxKey])
    .first()
  return oldest?.uid ?? highestUid + 1
}

/** The folder was numbered anew, or Gmail no longer knows the cursor: a sync starts its walk over. */
async function restart(checkpoint: SyncState): Promise<void> {
  const { accountId, folder } = checkpoint
  if (isGmailCheckpoint(checkpoint) && !(await reopenListing(checkpoint))) return
  void (folder === INBOX ? syncAll({ rerunIfBusy: true, unasked: true }) : syncFolder({ accountId, folder }))
}

/** Answers false when a sync has moved the checkpoint on since the page was asked for. */
async function reopenListing(asked: GmailCheckpoint): Promise<boolean> {
  return db.transaction('rw', db.syncStates, async () => {
    const state = await db.syncStates.get([asked.accountId, asked.folder])
    if (!state || !isGmailCheckpoint(state)) return false
    const { gmailHistoryId: _history, gmailPageToken, gmailGeneration, ...rest } = state
    if (gmailGeneration !== asked.gmailGeneration || gmailPageToken !== asked.gmailPageToken) return false
    await db.syncStates.put({ ...rest, gmailGeneration: (gmailGeneration ?? 0) + 1, olderExhausted: false })
    return true
  })
}
