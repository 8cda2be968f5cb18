import { messageRole } from '../../mailbox/conversations.ts'
import { folderRole, hasFolderList } from '../../mailbox/folders.ts'
import { useApp } from '../../state/app.ts'
import { db } from '../../store/database.ts'
import { INBOX } from '../../store/mail-identity.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { allRowPages } from '../../store/row-pages.ts'
import { buildContacts, type Contact, type MailPlace } from './contacts.ts'

const FRESH_MS = 300_000

/** Few enough that neither typing nor a sync waits for them. */
const ROWS_AT_A_TIME = 250

let cached: { readonly builtAt: number; readonly contacts: Promise<readonly Contact[]> } | null = null
let latest: readonly Contact[] = []

/** Those of the last reading: with much mail, the next one outlasts the typing of a name. */
export const latestContacts = (): readonly Contact[] => latest

/** Everyone whom the user corresponds with, at most five minutes old. */
export function loadContacts(): Promise<readonly Contact[]> {
  if (!cached || Date.now() - cached.builtAt >= FRESH_MS) {
    const own = useApp.getState().accounts.map(({ email }) => email)
    const contacts = buildContacts(allRowPages(db, ROWS_AT_A_TIME), own, placeOf)
    cached = { builtAt: Date.now(), contacts }
    contacts.then(
      (all) => {
        latest = all
      },
      () => {
        if (cached?.contacts === contacts) cached = null
      }
    )
  }
  return cached.contacts
}

function placeOf(row: MessageRow): MailPlace {
  const role = messageRole(row, folderRole)
  if (role === 'junk' || role === 'trash') return 'discarded'
  // Until the folders are known, it is enough that no stranger can deliver there.
  const known = hasFolderList(row.accountId)
  return (known ? role === 'sent' : row.folder !== INBOX) ? 'sent' : 'other'
}
