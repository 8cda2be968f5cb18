/*
 * Searches the stored mail for an agent and describes each match briefly. The arguments are
 * checked first, then the mailbox is looked up by address or label, and either can end in a
 * refusal. Matching works on rows that went through blankSecrets, so a search can't confirm a
 * secret by finding it. What is told of a match then has its sign-in code removed separately.
 */
import type { AgentToolAnswer, AgentToolRequest } from '../../../bridge/agents.ts'
import { DEFAULT_AGENT_SEARCH_LIMIT, MAX_AGENT_SEARCH_LIMIT } from '../../../shared/agents.ts'
import type { Insight } from '../../../shared/insight.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { visibleAttachments } from '../../kit/visible-attachments.ts'
import { findMail } from '../../mailbox/lookup/find-mail.ts'
import { withoutStoredCode } from '../../mailbox/lookup/hide-code.ts'
import {
  NO_MATCH_NOTE,
  PARTIAL_MATCH_NOTE,
  previewOf,
  searchLabel,
  subjectOf
} from '../../mailbox/lookup/lookup-words.ts'
import { parseSearchArgs } from '../../mailbox/lookup/search-args.ts'
import type { MailSearchResult } from '../../mailbox/lookup/search-mail.ts'
import { useApp } from '../../state/app.ts'
import { db } from '../../store/database.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { blankSecrets } from './blank-secrets.ts'
import { failed, listed, mailHead, recipients, summaryOf } from './result-parts.ts'

/**
 * Shorter limits than for reading a mail, as one answer may describe many.
 */
const MAX_PREVIEW_CHARS = 300
const MAX_SEARCH_RECIPIENTS = 5

/** The limit is taken out first: the parser would cut it to the assistant's. */
export async function searchTool({
  account: named,
  limit,
  ...rest
}: AgentToolRequest['arguments']): Promise<AgentToolAnswer> {
  const parsed = parseSearchArgs(rest)
  if ('error' in parsed) return failed(parsed.error)

  const { accounts } = useApp.getState()
  const wanted = typeof named === 'string' ? named.trim() : ''
  // A name that is missing, blank or no string means no choice of mailbox. One that matches
  // nothing is refused instead, so the agent doesn't take mail from elsewhere for that of the
  // mailbox it named.
  const account = wanted === '' ? undefined : findAccount(accounts, wanted)
  if (wanted !== '' && !account) {
    const known = accounts.map(({ email }) => email).join(', ') || 'none yet'
    return failed(`No mailbox is called ${JSON.stringify(wanted)}. The mailboxes are ${known}.`)
  }

  const search = { ...parsed.search, limit: searchLimit(limit) }
  // blankSecrets needs the parsed terms, because only a term with a digit can make it read a
  // mail's body for its code.
  const found = await findMail(search, account?.id, (row) => blankSecrets(row, search.terms))
  // The insights come back in the order of the matches, with undefined for a mail that has none,
  // so the index below joins the two.
  const insights = await db.insights.bulkGet(found.matches.map(({ id }) => id))
  const emails = await Promise.all(
    found.matches.map((row, index) => withoutStoredCode(emailOf(row, insights[index]), row))
  )
  const note = noteOn(found)
  return {
    ok: true,
    label: searchLabel(search, account?.email),
    result: { total: found.total, ...(note && { note }), emails }
  }
}

function findAccount(accounts: readonly MailAccount[], wanted: string): MailAccount | undefined {
  const isWanted = (name: string | undefined) => name?.trim().toLowerCase() === wanted.toLowerCase()
  // Addresses go first, so a label that reads like another account's address can't take its place.
  return accounts.find(({ email }) => isWanted(email)) ?? accounts.find(({ label }) => isWanted(label))
}

/**
 * Anything but a finite number gets the default, even "5" as a string. Numbers are cut to whole
 * ones and kept in range: 7.9 becomes 7, and 0 or -3 becomes 1.
 */
function searchLimit(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return DEFAULT_AGENT_SEARCH_LIMIT
  return Math.min(MAX_AGENT_SEARCH_LIMIT, Math.max(1, Math.trunc(value)))
}

function emailOf(row: MessageRow, insight: Insight | undefined) {
  return {
    ...mailHead(row),
    to: recipients(row.to, MAX_SEARCH_RECIPIENTS),
    subject: subjectOf(row),
    preview: previewOf(row, MAX_PREVIEW_CHARS),
    unread: !row.flags.seen,
    starred: row.flags.flagged,
    ...listed(
      'attachments',
      visibleAttachments(row).map(({ filename }) => filename)
    ),
    ...listed('summary', summaryOf(insight))
  }
}

/**
 * The first note that fits wins: nothing found, then only a partial match, then a list that was
 * cut. Ten of 60 matches are told as the 10 newest of 60.
 */
function noteOn({ total, partial, matches }: MailSearchResult): string | null {
  if (total === 0) return NO_MATCH_NOTE
  if (partial) return PARTIAL_MATCH_NOTE
  if (total === matches.length) return null
  // With the maximum already given, a higher limit would change nothing, so only narrowing is
  // advised.
  const more = matches.length < MAX_AGENT_SEARCH_LIMIT ? ', or ask for more with limit' : ''
  return `These are the ${matches.length} newest of ${total} matches. Narrow the search${more}.`
}
