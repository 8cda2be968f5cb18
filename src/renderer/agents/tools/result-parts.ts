/*
 * Turns stored mails, insights and to-dos into the plain members that the tools' results share.
 * The functions keep no state; only mailHead looks beyond its arguments, to the accounts of the
 * app state.
 */
import { formatISO } from 'date-fns'
import type { AgentToolAnswer } from '../../../bridge/agents.ts'
import type { MailAddress } from '../../../shared/email-address.ts'
import type { Insight } from '../../../shared/insight.ts'
import { squashWhitespace } from '../../../shared/text.ts'
import { stripLinkRefs } from '../../insights/digests/summary-links.ts'
import { formatAddress } from '../../kit/people.ts'
import { folderName } from '../../mailbox/lookup/lookup-words.ts'
import { useApp } from '../../state/app.ts'
import type { MessageRow } from '../../store/message-row.ts'
import type { Todo } from '../../store/todo.ts'

// What several tools' results have in common. Agents read the members in the order in which they stand.

const MAX_RECIPIENTS = 20

export function failed(error: string): AgentToolAnswer {
  return { ok: false, error }
}

/** In the user's time zone, with its offset. */
export function iso(time: number): string {
  // formatISO throws a RangeError for a time that is no valid date, which would fail the whole
  // lookup.
  return formatISO(time)
}

/**
 * A mail whose account is no longer in the app state is still told, only without its mailbox.
 */
export function mailHead({ id, accountId, folder, date, from }: MessageRow) {
  const account = useApp.getState().accounts.find((each) => each.id === accountId)
  return {
    id,
    ...(account && { mailbox: account.email }),
    folder: folderName(folder),
    date: iso(date),
    from: formatAddress(from)
  }
}

/**
 * The closing line comes on top of max: seven addresses with a max of five give five addresses and
 * "…and 2 more".
 */
export function recipients(addresses: readonly MailAddress[], max = MAX_RECIPIENTS): readonly string[] {
  const named = addresses.slice(0, max).map(formatAddress)
  return addresses.length > max ? [...named, `…and ${addresses.length - max} more`] : named
}

/**
 * Empty lines are dropped after the cleaning, so a line of which nothing is left goes, too.
 */
export function summaryOf(insight: Insight | undefined): readonly string[] {
  return (insight?.summary ?? []).map((line) => squashWhitespace(stripLinkRefs(line))).filter((line) => line !== '')
}

/**
 * A missing due date is told as null, since undefined would vanish from JSON. The guess that a
 * to-do is done is dropped once it is done.
 */
export function todoOf({ title, dueAt, priority, done, suggestedDone }: Todo) {
  return {
    title: squashWhitespace(title),
    due: dueAt === undefined ? null : iso(dueAt),
    priority,
    done,
    ...(suggestedDone && !done && { probablyDone: true })
  }
}

/** A member that stays away while its list is empty. */
export function listed(name: string, items: readonly unknown[]): object {
  // Spreading an empty object adds nothing, so callers can spread the outcome without a check.
  return items.length > 0 ? { [name]: items } : {}
}
