import { emailKey } from '../../../shared/email-address.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import type { SpecialUse } from '../../../shared/mail-message.ts'
import { messageRole } from '../../mailbox/conversations.ts'
import type { FolderLists } from '../../mailbox/folders.ts'
import { folderKey, INBOX, messageIdentity } from '../../store/mail-identity.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { inferFolderRole } from './folder-roles.ts'

export interface PendingInvite {
  readonly mailId: string
  readonly title: string
  readonly start: number
  readonly organizer?: string
}

/** What an organizer's mail says about a meeting. */
export interface MeetingNews extends PendingInvite {
  /** The same in each mail about it. */
  readonly meeting: string
  readonly sequence: number
  /** When the mail came. */
  readonly date: number
  readonly end: number
  /** Neither answered nor a cancellation. */
  readonly isPending: boolean
}

/** What the figures need of a message row. */
export interface MailCopy
  extends Pick<
    MessageRow,
    'id' | 'accountId' | 'folder' | 'date' | 'category' | 'labels' | 'gmailLabelIds' | 'snoozeUntil'
  > {
  readonly sender: string
  readonly seen: boolean
  /** Stands for the conversation's key: numbers are told apart much faster than texts. */
  readonly conversation: number
  readonly meetingNews?: MeetingNews
}

/** One received mail, however many folders it lies in. */
export interface MergedMail {
  /** The copy in the inbox, else the first. */
  readonly primary: MailCopy
  readonly inInbox: boolean
  readonly labels: readonly string[]
  readonly ids: readonly string[]
  /** Only when every copy is. */
  readonly seen: boolean
}

/** What one mail counts as. A note to oneself is both sent and received. */
export interface MailKinds {
  readonly received: MergedMail | undefined
  readonly sent: MailCopy | undefined
  readonly junk: MailCopy | undefined
}

/** All mail that counts, each once. */
export interface CountedMail {
  readonly received: readonly MergedMail[]
  readonly sent: readonly MailCopy[]
  readonly junk: readonly MailCopy[]
}

/** Is handed all copies of one mail, in the order of their ids. */
export type MergeRule = (copies: readonly MailCopy[]) => MailKinds

/** Folders that only show what lies elsewhere, the user's own letters among it. */
const COLLECTING_ROLES: readonly (SpecialUse | undefined)[] = ['all', 'flagged']
const NOT_RECEIVED: readonly (SpecialUse | undefined)[] = ['sent', 'drafts', 'trash', 'junk']
const NOTHING: MailKinds = { received: undefined, sent: undefined, junk: undefined }

/** The same for the copies of one mail within an account. */
export function canonicalMessageKey(row: MessageRow): string {
  const { accountId, gmailMessageId } = row
  return `${accountId}\0${gmailMessageId === undefined ? messageIdentity(row) : `gmail\0${gmailMessageId}`}`
}

/** Mail of other accounts than these counts only when there are none. */
export function mergeRule(accounts: readonly MailAccount[], folderLists: FolderLists): MergeRule {
  const accountIds = new Set(accounts.map(({ id }) => id))
  const ownAddresses = new Set(accounts.map(({ email }) => emailKey(email)))
  const roles = new Map<string, SpecialUse | undefined>()

  const roleOfFolder = (accountId: string, folder: string) => {
    const key = folderKey(accountId, folder)
    if (!roles.has(key)) roles.set(key, inferFolderRole(accountId, folder, folderLists))
    return roles.get(key)
  }
  const roleOf = (copy: MailCopy): SpecialUse | undefined => {
    if (copy.folder === INBOX) return 'inbox'
    const role = messageRole(copy, roleOfFolder)
    const onlySent = copy.gmailLabelIds?.includes('SENT') && !copy.gmailLabelIds.includes(INBOX)
    return onlySent && !NOT_RECEIVED.includes(role) ? 'sent' : role
  }
  const isOwnLetter = (copy: MailCopy) =>
    copy.gmailLabelIds === undefined &&
    COLLECTING_ROLES.includes(roleOf(copy)) &&
    ownAddresses.has(emailKey(copy.sender))

  return (all) => {
    const copies = accountIds.size === 0 ? all : all.filter(({ accountId }) => accountIds.has(accountId))
    if (copies.length === 0) return NOTHING
    const firstIn = (role: SpecialUse) => copies.find((copy) => roleOf(copy) === role)
    const [sent, junk] = [firstIn('sent'), firstIn('junk')]
    const received = merge(copies.filter((copy) => !NOT_RECEIVED.includes(roleOf(copy))))
    if (!received || received.inInbox || !copies.some(isOwnLetter)) return { received, sent, junk }
    return { received: undefined, sent: sent ?? (firstIn('drafts') ? undefined : received.primary), junk }
  }
}

function merge(copies: readonly MailCopy[]): MergedMail | undefined {
  const primary = copies.find(({ folder }) => folder === INBOX) ?? copies[0]
  if (!primary) return undefined
  return {
    primary,
    inInbox: primary.folder === INBOX,
    labels: copies.length === 1 ? primary.labels : [...new Set(copies.flatMap(({ labels }) => labels))],
    ids: copies.map(({ id }) => id),
    seen: copies.every(({ seen }) => seen)
  }
}
