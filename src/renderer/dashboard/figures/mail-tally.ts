import type { MailCategory } from '../../../shared/categorize.ts'
import type { InsightFacts } from '../../insights/digests/ai-summaries.ts'
import { hasLastWord } from '../../mailbox/meeting-news.ts'
import { isSnoozed } from '../../mailbox/snoozed.ts'
import { ConversationSet } from './conversation-set.ts'
import type { MergedMail, PendingInvite } from './merged-mail.ts'
import type { InRange } from './ranges.ts'

export type InsightsByMailId = ReadonlyMap<string, InsightFacts>

/** Some of the received mail: all of it, a category's or an account's. */
export class Tally {
  /** These two are of the range. */
  received = 0
  summarized = 0
  /** Conversations in the inbox, of any date. */
  readonly unread = new ConversationSet()
}

export interface ReceivedTally {
  readonly all: Tally
  readonly byCategory: ReadonlyMap<MailCategory, Tally>
  readonly byAccount: ReadonlyMap<string, Tally>
  readonly byLabel: ReadonlyMap<string, number>
  readonly conversations: number
  readonly links: number
  readonly spam: number
  readonly labeled: number
  /** The earliest first. */
  readonly invites: readonly PendingInvite[]
}

interface TallyInput {
  readonly received: readonly MergedMail[]
  readonly insights: InsightsByMailId
  /** Of the smart labels that exist; mail may still bear others. */
  readonly labelIds: readonly string[]
  readonly inRange: InRange
  readonly now: number
}

/** Counts everything about the received mail in one pass: there may be tens of thousands. */
export function tallyReceived({ received, insights, labelIds, inRange, now }: TallyInput): ReceivedTally {
  const all = new Tally()
  const byCategory = new Map<MailCategory, Tally>()
  const byAccount = new Map<string, Tally>()
  const byLabel = new Map(labelIds.map((id) => [id, 0]))
  const conversations = new ConversationSet()
  const latestNews = new Map<string, MergedMail>()
  const sums = { links: 0, spam: 0, labeled: 0 }

  for (const mail of received) {
    const { primary, inInbox, seen, ids, labels } = mail
    const news = primary.meetingNews
    const known = news && latestNews.get(news.meeting)?.primary.meetingNews
    if (news && (!known || hasLastWord(news, known))) latestNews.set(news.meeting, mail)
    const unread = inInbox && !seen && !isSnoozed(primary, now)
    const counts = inRange(primary.date)
    if (!unread && !counts) continue

    const insight = counts ? pickBestInsight(ids, insights) : undefined
    for (const tally of [all, tallyOf(byCategory, primary.category), tallyOf(byAccount, primary.accountId)]) {
      if (unread) tally.unread.add(primary.conversation)
      if (counts) tally.received++
      if (insight?.isAiSummary) tally.summarized++
    }
    if (!counts) continue

    conversations.add(primary.conversation)
    if (insight?.isAiSummary) sums.links += insight.links
    if (insight?.isSpam) sums.spam++
    if (labels.length > 0 && countLabels(labels, byLabel)) sums.labeled++
  }
  const invites = [...latestNews.values()]
    .flatMap(({ inInbox, primary: { meetingNews } }) => (inInbox && meetingNews) || [])
    .filter(({ isPending, end }) => isPending && end >= now)
    .sort((a, b) => a.start - b.start || (a.mailId < b.mailId ? -1 : 1))
  return { all, byCategory, byAccount, byLabel, conversations: conversations.size, invites, ...sums }
}

/** Of a mail's copies the first that AI has summarized, else the first that has any insight. */
export function pickBestInsight(ids: readonly string[], byMailId: InsightsByMailId): InsightFacts | undefined {
  let first: InsightFacts | undefined
  for (const id of ids) {
    const insight = byMailId.get(id)
    if (insight?.isAiSummary) return insight
    first ??= insight
  }
  return first
}

function tallyOf<Key>(tallies: Map<Key, Tally>, key: Key): Tally {
  let tally = tallies.get(key)
  if (!tally) {
    tally = new Tally()
    tallies.set(key, tally)
  }
  return tally
}

/** Answers whether any of them counted. */
function countLabels(labels: readonly string[], byLabel: Map<string, number>): boolean {
  const known = labels.filter((id) => byLabel.has(id))
  for (const id of known) byLabel.set(id, (byLabel.get(id) ?? 0) + 1)
  return known.length > 0
}
