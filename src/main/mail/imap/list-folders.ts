import { lookup } from '../../../shared/lookup.ts'
import type { MailFolder, SpecialUse } from '../../../shared/mail-message.ts'

/** A folder as an IMAP server lists it. */
export interface ListedFolder {
  readonly path: string
  readonly name: string
  readonly delimiter: string
  readonly flags: Iterable<string>
  readonly specialUse?: string | undefined
  /** Who says so: the server, or the library by the folder's name. */
  readonly specialUseSource?: string | undefined
}

const SPECIAL_USE: Readonly<Record<string, SpecialUse>> = {
  '\\Inbox': 'inbox',
  '\\Sent': 'sent',
  '\\Drafts': 'drafts',
  '\\Archive': 'archive',
  '\\Trash': 'trash',
  '\\Junk': 'junk',
  '\\Flagged': 'flagged',
  '\\All': 'all'
}

const NO_MAIL_INSIDE: readonly string[] = ['\\noselect', '\\nonexistent']

export function canHoldMail({ flags }: Pick<ListedFolder, 'flags'>): boolean {
  return !Array.from(flags).some((flag) => NO_MAIL_INSIDE.includes(flag.toLowerCase()))
}

/** The folders that can hold mail. */
export function toMailFolders(listed: readonly ListedFolder[]): MailFolder[] {
  return listed.filter(canHoldMail).map(({ path, name, delimiter, specialUse = '' }) => {
    const use = path.toUpperCase() === 'INBOX' ? 'inbox' : lookup(SPECIAL_USE, specialUse)
    return { path, name, delimiter: delimiter || '/', ...(use && { specialUse: use }) }
  })
}
