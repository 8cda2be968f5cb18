import type { MailAccount } from '../../shared/mail-account.ts'
import { type FlightOptions, singleFlightByKey } from '../../shared/single-flight.ts'
import {
  type FolderReference,
  hasFolderList,
  listedFolders,
  loadFolders,
  mailboxFolders,
  useFolders
} from '../mailbox/folders.ts'
import { accountGroupKey } from '../state/account-group-key.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { folderKey, INBOX } from '../store/mail-identity.ts'
import { isAccountRemoved } from './configured-account.ts'
import { pullFolder } from './pull-folder.ts'
import { reportingFailure, syncFailures } from './report-sync-failure.ts'
import { type SyncOptions, syncAll } from './sync-all.ts'

/** Syncs one folder. Never rejects: the user is told of a failure. */
export function syncFolder(folder: FolderReference, options: SyncOptions = {}): Promise<void> {
  if (folder.folder === INBOX) return syncAll(options)
  if (!options.unasked) syncFailures.await(folder)
  return syncOtherFolder(folder)
}

const keyOf = ({ accountId, folder }: FolderReference) => folderKey(accountId, folder)

const syncOtherFolder = singleFlightByKey(async (folder: FolderReference): Promise<void> => {
  const { setSyncing } = useFolders.getState()
  setSyncing(keyOf(folder), true)
  await reportingFailure(folder, () => pullFolder(folder))
  setSyncing(keyOf(folder), false)
}, keyOf)

/** Syncs what every account has sent: conversations and contact suggestions live on it. */
export async function syncSentFolders(): Promise<void> {
  await Promise.all(useApp.getState().accounts.map(({ id }) => syncSentFolder(id)))
}

/** The user is not told of a failure. */
export async function syncSentFolder(accountId: string, flight: FlightOptions = {}): Promise<void> {
  try {
    if (!hasFolderList(accountId)) await loadFolders(accountId)
    const [sent] = mailboxFolders('sent', [accountId], useFolders.getState().lists)
    if (sent) await pullFolder(sent, flight)
  } catch (error) {
    if (!isAccountRemoved(error)) console.error('[sync] could not sync the Sent folder:', error)
  }
}

/** Syncs what the user can see: the inboxes, the folder lists, the folders of the present view and the Sent folders. */
export async function refreshMail(options: SyncOptions = {}): Promise<void> {
  await Promise.all([
    syncAll(options),
    ...useApp.getState().accounts.map((account) => refreshFolders(account, options))
  ])
}

/** The refresh of the schedule, and of a computer that wakes up. */
export function refreshUnasked(): Promise<void> {
  return refreshMail({ unasked: true })
}

/** The list comes first: a folder that it no longer has is not asked for. */
async function refreshFolders(account: MailAccount, options: SyncOptions): Promise<void> {
  if (showsFoldersOf(account)) await loadFolders(account.id)
  const listed = listedFolders(useUi.getState().view, [account.id], useFolders.getState().lists)
  const own = listed.filter(({ accountId }) => accountId === account.id)
  await Promise.all([...own.map((folder) => syncFolder(folder, options)), syncSentFolder(account.id)])
}

function showsFoldersOf({ id, provider }: MailAccount): boolean {
  const { view, expandedNav } = useUi.getState()
  const inView = view.kind === 'mailbox' || (view.kind === 'folder' && view.accountId === id)
  return inView || expandedNav.includes(accountGroupKey(provider))
}
