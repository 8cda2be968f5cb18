import type { GmailLabelUpdate } from '../../bridge/mail.ts'
import { changedLabels, type LabelChange } from '../../shared/gmail-labels.ts'
import type { MailFlags } from '../../shared/mail-message.ts'
import { categorizeMail } from './categorize-mail.ts'
import type { MessageRow } from './message-row.ts'
import { sameFlags } from './patch-messages.ts'

// Each of these answers the row itself when it is told nothing new.

/** The row with all the labels that its message has now. */
export function withLabelUpdate(row: MessageRow, { gmailLabelIds, flags, receivedAt }: GmailLabelUpdate): MessageRow {
  const received = receivedAt === undefined || receivedAt === row.receivedAt ? row : { ...row, receivedAt }
  return withLabels(received, gmailLabelIds, { ...flags, answered: row.flags.answered })
}

/** The row after labels came and went. A flag whose label isn't named stays as the user has set it. */
export function withLabelChange(row: MessageRow, change: LabelChange): MessageRow {
  const { addLabelIds = [], removeLabelIds = [] } = change
  const has = (label: string, before: boolean) =>
    addLabelIds.includes(label) || (before && !removeLabelIds.includes(label))
  const { seen, flagged, answered } = row.flags
  const flags = { seen: !has('UNREAD', !seen), flagged: has('STARRED', flagged), answered }
  return withLabels(row, changedLabels(labelsOf(row), change), flags)
}

export function labelsOf({ gmailLabelIds, folder }: MessageRow): readonly string[] {
  return gmailLabelIds ?? [folder]
}

function withLabels(row: MessageRow, gmailLabelIds: readonly string[], flags: MailFlags): MessageRow {
  if (sameFlags(flags, row.flags) && gmailLabelIds.join() === row.gmailLabelIds?.join()) return row
  return { ...row, gmailLabelIds, flags, category: categorizeMail({ ...row, gmailLabelIds }, row.category) }
}
