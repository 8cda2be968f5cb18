import type { ReplyDraftRequest, ReplyDraftResult } from '../../bridge/ai.ts'
import { emailKey } from '../../shared/email-address.ts'
import { REPLY_REQUEST_NAME } from '../../shared/reply-options.ts'
import { cutText, squashWhitespace } from '../../shared/text.ts'
import { trimReferences } from '../../shared/trim-references.ts'
import { useCompose } from '../composer/compose-store.ts'
import { type Recipients, replyRecipients } from '../composer/recipients/reply-recipients.ts'
import { digestsSettled } from '../insights/digests/digest-queue.ts'
import { addReplyDraft, recordReplyCheck } from '../insights/replies/reply-queue.ts'
import { loadReplySettings } from '../insights/replies/reply-settings.ts'
import { hasFolderList } from '../mailbox/folders.ts'
import { getBridge } from '../state/bridge.ts'
import { errorMessage } from '../state/error-message.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import { getFullMessage } from '../store/messages.ts'
import { MAX_REPLY_SNIPPET_CHARS, MAX_REPLY_SUBJECT_CHARS, type ReplyCheck } from '../store/reply-draft.ts'
import { replyObstacle, replyRequest } from './ask-for-reply.ts'
import { laterMessages, loadFolderLists, ownAddresses } from './later-messages.ts'
import { MAX_REPLY_MAIL_AGE_MS, replySkipReason } from './skip-rules.ts'
import { syncReplyDrafts } from './sync/sync-reply-drafts.ts'
import { type Candidate, stillUndecided, undecidedMail } from './undecided-mail.ts'

/** Requests to the AI. Mail that the rules turn away costs none. */
const CHECKS_PER_PASS = 10
const CHECKS_PER_MANUAL_PASS = 25
const MAX_FAILURES_PER_MAIL = 2
const MAX_WAITING_REPLY_DRAFTS = 50
export const QUEUE_FULL = `${MAX_WAITING_REPLY_DRAFTS} replies are waiting. Send or discard some, and Pelliwick will write more.`

export interface ReplyPassResult {
  readonly drafted: number
  readonly asked: number
  /** What stopped it, for the user. */
  readonly problem?: string
}

export const NOTHING_DONE: ReplyPassResult = { drafted: 0, asked: 0 }

/** How often the AI's answer about a mail was of no use, by the mail's id. */
const failures = new Map<string, number>()

/** Looks through the recent mail once, and queues a reply to what waits for one. */
export async function runPass(manual: boolean): Promise<ReplyPassResult> {
  if (!manual && !(await loadReplySettings()).settings.enabled) return NOTHING_DONE
  const problem = replyObstacle()
  if (problem !== undefined) return manual ? { ...NOTHING_DONE, problem } : NOTHING_DONE
  // Digests tell what is spam; another device may have written the drafts already.
  if (!manual) await digestsSettled()
  await syncReplyDrafts()
  return draftRecentMail(manual)
}

async function draftRecentMail(manual: boolean): Promise<ReplyPassResult> {
  // Read only now: the user or the sync may have changed them during the wait.
  const { settings, autoSince } = await loadReplySettings()
  const earliest = manual ? 0 : autoSince
  if (earliest === null) return NOTHING_DONE
  const now = Date.now()
  const candidates = await undecidedMail(Math.max(now - MAX_REPLY_MAIL_AGE_MS, earliest), settings.scope)
  await loadFolderLists(candidates.map(({ account }) => account.id))

  const counts = { drafted: 0, asked: 0 }
  for (const candidate of candidates) {
    if (counts.asked >= (manual ? CHECKS_PER_MANUAL_PASS : CHECKS_PER_PASS)) break
    if ((await stillUndecided([candidate], settings.scope)).length === 0) continue
    if ((await db.replyDrafts.count()) >= MAX_WAITING_REPLY_DRAFTS) return { ...counts, problem: QUEUE_FULL }
    const verdict = await judgeByRules(candidate.row, now)
    if (verdict === 'skip') await recordReplyCheck(candidate.key, 'skipped', now)
    const mail = verdict === 'ask' && (await getFullMessage(db, candidate.row.id))
    if (!mail) continue

    counts.asked++
    const request = replyRequest(mail, candidate.account, settings, now)
    const answer = await ask(manual ? { ...request, userRequested: true } : request)
    if ('problem' in answer) return { ...counts, ...answer }
    if (await takeAnswer(candidate, answer, now)) counts.drafted++
  }
  return counts
}

/** "later" leaves the mail to another pass. */
async function judgeByRules(mail: MessageRow, now: number): Promise<'ask' | 'skip' | 'later'> {
  if (useCompose.getState().draft?.sourceMailId === mail.id) return 'later'
  const facts = { mail, selfEmails: ownAddresses(), now }
  // Most mail is turned away by what its row says, without another read.
  if (replySkipReason(facts) || recipientsOf(mail).to.length === 0) return 'skip'
  const [insight, later] = await Promise.all([db.insights.get(mail.id), laterMessages(mail)])
  const reason = replySkipReason({ ...facts, isSpam: insight?.isSpam, newerInThread: later.length > 0 })
  if (reason === 'superseded' && !hasFolderList(mail.accountId)) return 'later'
  return reason ? 'skip' : 'ask'
}

/** A problem would meet the next mail as well; a failure is this mail's alone. */
async function ask(request: ReplyDraftRequest): Promise<ReplyDraftResult | { readonly problem: string }> {
  try {
    return await getBridge().ai.draftReply(request)
  } catch (error) {
    const problem = errorMessage(error, 'Pelliwick AI could not be reached.')
    if (problem.startsWith(`Invalid ${REPLY_REQUEST_NAME}`)) return { failed: problem }
    console.warn('[reply-drafts] the pass stopped:', problem)
    return { problem }
  }
}

/** Answers whether a draft was queued. */
async function takeAnswer({ row, account, key }: Candidate, answer: ReplyDraftResult, now: number): Promise<boolean> {
  const decide = (decision: ReplyCheck['decision']) => recordReplyCheck(key, decision, now).then(() => false)
  if ('failed' in answer) {
    console.warn('[reply-drafts] could not draft a reply:', answer.failed)
    const count = (failures.get(row.id) ?? 0) + 1
    failures.set(row.id, count)
    return count >= MAX_FAILURES_PER_MAIL && decide('skipped')
  }
  if (answer.draft === '') return decide(answer.need)
  if ((await db.messages.get(row.id))?.flags.answered) return decide('skipped')

  const messageId = row.messageId.trim()
  const added = await addReplyDraft({
    account: emailKey(account.email),
    messageId,
    references: trimReferences([...row.references, messageId]),
    from: row.from,
    ...recipientsOf(row),
    subject: cutText(row.subject, MAX_REPLY_SUBJECT_CHARS),
    date: row.date,
    snippet: cutText(squashWhitespace(row.snippet), MAX_REPLY_SNIPPET_CHARS),
    need: answer.need === 'optional' ? 'optional' : 'needed',
    reason: answer.reason,
    text: answer.draft,
    createdAt: now,
    updatedAt: now
  })
  return added !== undefined
}

function recipientsOf(mail: MessageRow): Recipients {
  return replyRecipients(mail, [...ownAddresses()], false)
}
