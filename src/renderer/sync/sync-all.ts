import { emailKey } from '../../shared/email-address.ts'
import { type FlightOptions, singleFlightByKey } from '../../shared/single-flight.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { db } from '../store/database.ts'
import { INBOX } from '../store/mail-identity.ts'
import { arrivedSinceLastSync, newMailNotifications } from './new-mail-notices.ts'
import { pullFolder, takeNewsBeforeFailure } from './pull-folder.ts'
import { reportingFailure, syncFailures } from './report-sync-failure.ts'
import { countAsSync } from './sync-activity.ts'

/** The news of all inboxes is told together, but a slow one doesn't hold up the others for longer. */
const MAX_NEWS_WAIT_MS = 10_000

type InboxListener = (freshIds: readonly string[]) => void

const inboxListeners = new Set<InboxListener>()
/** The accounts whose inboxes are being synced. */
const busy = new Set<string>()
/** What finished syncs have brought, and whether it has arrived since the one before. */
const untold: { readonly ids: readonly string[]; readonly arrived: boolean }[] = []
let newsTimer: ReturnType<typeof setTimeout> | undefined

export interface SyncOptions extends FlightOptions {
  /** The program looks by itself: nobody waits to hear how it went. */
  readonly unasked?: boolean
}

/** Calls the listener after every sync of the inboxes with the mail that it brought, if any. */
export function onInboxSynced(listener: InboxListener): () => void {
  inboxListeners.add(listener)
  return () => {
    inboxListeners.delete(listener)
  }
}

/**
 * Syncs the inbox of every account that isn't still busy with it. Resolves when all are done, also the accounts
 * where it failed: the user has been told of those.
 */
export async function syncAll({ unasked = false, ...flight }: SyncOptions = {}): Promise<void> {
  const accountIds = useApp.getState().accounts.map(({ id }) => id)
  if (!unasked) for (const accountId of accountIds) syncFailures.await({ accountId, folder: INBOX })
  await Promise.all(accountIds.map((accountId) => syncInbox(accountId, flight)))
}

/** Never rejects: the user is told of a failure. */
export const syncInbox = singleFlightByKey(async (accountId: string): Promise<void> => {
  busy.add(accountId)
  useApp.getState().setSyncing(true)
  await reportingFailure({ accountId, folder: INBOX }, () => countAsSync(() => gatherNews(accountId)))
  busy.delete(accountId)
  if (busy.size === 0) await tellNews()
  else newsTimer ??= setTimeout(tellNews, MAX_NEWS_WAIT_MS)
})

async function gatherNews(accountId: string): Promise<void> {
  const inbox = { accountId, folder: INBOX }
  const before = await db.syncStates.get([accountId, INBOX])
  const tell = async (ids: readonly string[]) => {
    const after = await db.syncStates.get([accountId, INBOX])
    untold.push({ ids, arrived: arrivedSinceLastSync(before, after) })
  }
  try {
    await tell(await pullFolder(inbox))
  } catch (error) {
    await tell(takeNewsBeforeFailure(inbox))
    throw error
  }
}

async function tellNews(): Promise<void> {
  clearTimeout(newsTimer)
  newsTimer = undefined
  const news = untold.splice(0)
  useApp.getState().setSyncing(busy.size > 0)

  const fresh = news.flatMap(({ ids }) => ids)
  for (const listener of [...inboxListeners]) {
    try {
      listener(fresh)
    } catch (error) {
      console.error('[sync] an inbox listener failed:', error)
    }
  }
  await notifyNewMail(news.flatMap(({ ids, arrived }) => (arrived ? ids : []))).catch((error: unknown) => {
    console.error('[sync] could not notify about new mail:', error)
  })
}

async function notifyNewMail(ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return
  const rows = await db.messages.bulkGet([...ids])
  const { accounts, prefs } = useApp.getState()
  const notices = newMailNotifications(
    rows.filter((row) => row !== undefined),
    {
      enabled: prefs.notifyNewMail,
      focused: document.hasFocus(),
      selfEmails: accounts.map(({ email }) => emailKey(email)),
      now: Date.now()
    }
  )
  for (const notice of notices) await getBridge().system.notify(notice)
}
