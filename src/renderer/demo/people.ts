/*
 * Defines the fixed identities that the rest of the demo is built on. Two small builders fill in
 * the accounts and folders, so that the lists name only what differs. The seed mails refer to
 * accounts by id and to folders by path, so both have to keep matching these lists.
 */
import type { MailAccount } from '../../shared/mail-account.ts'
import type { MailFolder, SpecialUse } from '../../shared/mail-message.ts'
import type { Endpoint, PresetProvider } from '../../shared/providers.ts'

// The people, mailboxes and folders of the demo. All of them are made up; ".example" and ".invalid" are
// names that nobody can own.

export const DEMO_USER = { name: 'Mara Lindqvist', email: 'mara.lindqvist@gmail.example' }
/** Whom a Google sign-in in the browser ends as. */
export const DEMO_OTHER_GOOGLE_ACCOUNT = 'mara.studio@gmail.example'
export const DEMO_ORGANIZER = { name: 'Priya Raman', email: 'priya.raman@haldenworks.example' }
export const DEMO_COLLEAGUE = { name: 'Tomas Weber', email: 'tomas.weber@lindstudio.example' }

/** The host of the demo's Message-IDs. */
export const DEMO_HOST = 'pelliwick-demo.invalid'

export const FAKE_ENDPOINT: Endpoint = { host: 'mail.demo.invalid', port: 993, secure: true }

/**
 * The id comes from the provider alone, as in demo-gmail, so a provider can appear only once in
 * the list.
 */
function demoAccount(provider: PresetProvider, email: string): MailAccount {
  return {
    id: `demo-${provider}`,
    email,
    displayName: DEMO_USER.name,
    provider,
    imap: FAKE_ENDPOINT,
    smtp: FAKE_ENDPOINT,
    username: email,
    createdAt: 0
  }
}

export const DEMO_ACCOUNTS: readonly MailAccount[] = [
  demoAccount('gmail', DEMO_USER.email),
  demoAccount('outlook', 'mara.lindqvist@outlook.example'),
  demoAccount('icloud', 'mara.lindqvist@icloud.example'),
  demoAccount('yahoo', 'mara.lindqvist@yahoo.example'),
  demoAccount('qq', '88052317@qq.example')
]

/**
 * The name is the last part of the path: Projects/Halden gives Halden. Without a slash lastIndexOf
 * returns -1, so the slice starts at 0 and the whole path is the name.
 */
function folder(path: string, specialUse?: SpecialUse): MailFolder {
  const name = path.slice(path.lastIndexOf('/') + 1)
  return { path, name, delimiter: '/', ...(specialUse && { specialUse }) }
}

export const DEMO_FOLDERS: readonly MailFolder[] = [
  folder('INBOX', 'inbox'),
  folder('Drafts', 'drafts'),
  folder('Sent', 'sent'),
  folder('Archive', 'archive'),
  folder('Junk', 'junk'),
  folder('Trash', 'trash'),
  folder('Projects'),
  folder('Projects/Halden'),
  folder('Receipts')
]

/**
 * Trims first, or a leading space would make the first piece empty.
 */
export function firstWord(name: string): string {
  return name.trim().split(/\s/, 1)[0] ?? ''
}
