import { emailKey } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { singleFlight } from '../../shared/single-flight.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { db } from '../store/database.ts'
import { INBOX } from '../store/mail-keys.ts'
import { arrivedSinceLastSync, newMailNotifications } from './new-mail-notices.ts'
import { pullFolder } from './pull-folder.ts'
import { reportSyncFailure } from './report-sync-failure.ts'
import { countAsSync } from './sync-activity.ts'

type InboxListener = (freshIds: readonly string[]) => void

const inboxListeners = new Set<InboxListener>()

/** Calls the listener after every sync of the inboxes with the mail that it brought, if any. */
export function onInboxSynced(listener: InboxListener): () => void {
  inboxListeners.add(listener)
  return () => {
    inboxListeners.delete(listener)
  }
}

/**
 * Syncs every account's inbox. Resolves when that is done, also for the accounts where it failed: the user has
 * been told of those.
 */
export const syncAll = singleFlight(() => countAsSync(syncInboxes))

async function syncInboxes(): Promise<void> {
  const { accounts, setSyncing } = useApp.getState()
  if (accounts.length === 0) return
  setSyncing(true)
  const results = await Promise.allSettled(accounts.map(syncInbox))
  const fresh: string[] = []
  const arrived: string[] = []
  for (const [index, result] of results.entries()) {
    if (result.status === 'rejected') {
      reportSyncFailure(accounts[index]?.email, result.reason)
      continue
    }
    fresh.push(...result.value.ids)
    if (result.value.arrived) arrived.push(...result.value.ids)
  }
  setSyncing(false, Date.now())

  for (const listener of [...inboxListeners]) {
    try {
      listener(fresh)
    } catch (error) {
      console.error('[sync] an inbox listener failed:', error)
    }
  }
  await notifyNewMail(arrived).catch((error: unknown) => {
    console.error('[sync] could not notify about new mail:', error)
  })
}

async function syncInbox({
  id: accountId
}: MailAccount): Promise<{ readonly ids: readonly string[]; readonly arrived: boolean }> {
  const before = await db.syncStates.get([accountId, INBOX])
  const ids = await pullFolder({ accountId, folder: INBOX })
  const after = await db.syncStates.get([accountId, INBOX])
  return { ids, arrived: arrivedSinceLastSync(before, after) }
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
