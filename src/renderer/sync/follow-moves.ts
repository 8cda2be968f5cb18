import type { MoveTarget } from '../../bridge/mail.ts'
import {
  type FolderReference,
  hasFolderList,
  lacksFolder,
  loadFolders,
  mailboxFolders,
  useFolders
} from '../mailbox/folders.ts'
import { useUi } from '../state/ui.ts'
import { INBOX } from '../store/mail-identity.ts'
import { keepReferences, type OpenReferences } from '../store/remap-references.ts'
import { isAccountRemoved } from './configured-account.ts'
import { onMoved } from './move-messages.ts'
import { pullFolder } from './pull-folder.ts'
import { syncAll } from './sync-all.ts'

/** Whoever clears an inbox moves many mails in a row; they are fetched together. */
const GATHERING_MS = 2000

/**
 * Fetches mail that the user has filed away from its new folder, which is otherwise synced only while it is open.
 * Or the assistant, the agents and the to-dos would have lost it until then. What goes back to the inbox is missed
 * there at once. The reader stays with the mail that it shows. Returns how to stop.
 */
export function followMovedMail(): () => void {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const stopListening = onMoved((accountId, target) => {
    if (!isFiling(target)) return
    const key = JSON.stringify([accountId, target])
    clearTimeout(timers.get(key))
    timers.set(
      key,
      setTimeout(() => void follow(accountId, target), GATHERING_MS)
    )
  })
  const stopReading = keepReferences(openMail)
  return () => {
    stopListening()
    stopReading()
    for (const timer of timers.values()) clearTimeout(timer)
  }
}

/** A to-do may have opened it while it was on its way. */
const openMail: OpenReferences = {
  mailIds: () => [useUi.getState().selectedMailId].filter((id) => id !== null),
  follow(replaced) {
    const copy = replaced.find(({ source }) => source.id === useUi.getState().selectedMailId)?.target
    if (copy) useUi.setState({ selectedMailId: copy.id })
  }
}

/** Nobody searches Spam and Trash. */
function isFiling(target: MoveTarget): boolean {
  return target !== 'junk' && target !== 'trash'
}

function isInbox(target: MoveTarget): boolean {
  return target === 'inbox' || (typeof target === 'object' && target.path === INBOX)
}

/** The user is not told of a failure: the mail is safe on its server. */
async function follow(accountId: string, target: MoveTarget): Promise<void> {
  // Its own sync also tells of what is new.
  if (isInbox(target)) return syncAll({ rerunIfBusy: true, unasked: true })
  try {
    for (const folder of await foldersOf(accountId, target)) await pullFolder(folder, { rerunIfBusy: true })
  } catch (error) {
    if (!isAccountRemoved(error)) console.error('[sync] could not fetch mail from where it was moved:', error)
  }
}

async function foldersOf(accountId: string, target: MoveTarget): Promise<readonly FolderReference[]> {
  if (typeof target !== 'string') return [{ accountId, folder: target.path }]
  if (!hasFolderList(accountId) || lacksFolder(accountId, 'archive')) await loadFolders(accountId)
  return mailboxFolders('archive', [accountId], useFolders.getState().lists)
}
