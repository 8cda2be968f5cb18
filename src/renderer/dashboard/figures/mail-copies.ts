import { displayName } from '../../kit/people.ts'
import { ByConversation } from '../../store/by-conversation.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { slicesOf } from '../../store/slices.ts'
import {
  type CountedMail,
  canonicalMessageKey,
  type MailCopy,
  type MailKinds,
  type MeetingNews,
  type MergedMail,
  type MergeRule
} from './merged-mail.ts'

/** So many are sorted or merged between two chances of the window to draw. */
export const MAILS_AT_ONCE = 1000

interface Mail {
  readonly key: string
  /** In the order of their ids. */
  copies: readonly MailCopy[]
  /** Holds until a copy changes or another rule is asked. */
  merged: { readonly rule: MergeRule; readonly kinds: MailKinds } | undefined
}

/** The rows of all folders, cut down to what is counted and sorted by the mail that they are copies of. */
export class MailCopies {
  private readonly byKey = new Map<string, Mail>()
  private readonly byRowId = new Map<string, Mail>()
  private readonly conversations = new ByConversation<number>()

  set(row: MessageRow): void {
    this.delete(row.id)
    const key = canonicalMessageKey(row)
    const copy = this.copyOf(row)
    let mail = this.byKey.get(key)
    if (mail) {
      mail.copies = [...mail.copies, copy].sort((a, b) => (a.id < b.id ? -1 : 1))
      mail.merged = undefined
    } else {
      mail = { key, copies: [copy], merged: undefined }
      this.byKey.set(key, mail)
    }
    this.byRowId.set(row.id, mail)
  }

  delete(rowId: string): void {
    const mail = this.byRowId.get(rowId)
    if (!mail) return
    this.byRowId.delete(rowId)
    mail.copies = mail.copies.filter(({ id }) => id !== rowId)
    mail.merged = undefined
    if (mail.copies.length === 0) this.byKey.delete(mail.key)
  }

  /** Each mail once, as things stand at the call. `pause` is awaited between the steps. */
  async deduplicate(rule: MergeRule, pause: () => Promise<void>): Promise<CountedMail> {
    const counted = { received: [] as MergedMail[], sent: [] as MailCopy[], junk: [] as MailCopy[] }
    const mails = [...this.byKey.values()]
    const copiesThen = mails.map(({ copies }) => copies)
    let place = 0
    for (const some of slicesOf(mails, MAILS_AT_ONCE)) {
      await pause()
      for (const mail of some) {
        const { received, sent, junk } = kindsOf(mail, copiesThen[place++] ?? [], rule)
        if (received) counted.received.push(received)
        if (sent) counted.sent.push(sent)
        if (junk) counted.junk.push(junk)
      }
    }
    return counted
  }

  private copyOf(row: MessageRow): MailCopy {
    const { id, accountId, folder, date, category, labels, gmailLabelIds, snoozeUntil } = row
    const meetingNews = meetingNewsOf(row)
    let conversation = this.conversations.get(row)
    if (conversation === undefined) {
      conversation = this.conversations.size
      this.conversations.set(row, conversation)
    }
    return {
      id,
      accountId,
      folder,
      date,
      category,
      labels,
      sender: row.from.email,
      seen: row.flags.seen,
      conversation,
      ...(gmailLabelIds && { gmailLabelIds }),
      ...(snoozeUntil !== undefined && { snoozeUntil }),
      ...(meetingNews && { meetingNews })
    }
  }
}

function meetingNewsOf({ id, accountId, date, subject, calendar }: MessageRow): MeetingNews | undefined {
  // Other methods, such as the answers of those whom the user has invited, ask for nothing.
  if (calendar?.method !== 'REQUEST' && calendar?.method !== 'CANCEL') return undefined
  const { uid, recurrenceId, sequence, title, start, end, organizer, method, status } = calendar
  return {
    mailId: id,
    meeting: [accountId, uid || id, recurrenceId].join('\0'),
    sequence,
    date,
    title: title || subject,
    start,
    end,
    isPending: method === 'REQUEST' && status === 'needs-action',
    ...(organizer && { organizer: displayName(organizer) })
  }
}

function kindsOf(mail: Mail, copies: readonly MailCopy[], rule: MergeRule): MailKinds {
  // A mail that has changed between two steps mustn't drop out, nor keep what it was.
  if (copies !== mail.copies) return rule(copies)
  if (mail.merged?.rule !== rule) mail.merged = { rule, kinds: rule(copies) }
  return mail.merged.kinds
}
