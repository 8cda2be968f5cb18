import type { ReplyDraftRequest, ReplyDraftResult } from '../../bridge/ai.ts'
import { emailKey, type MailAddress, sameEmail } from '../../shared/email-address.ts'
import { REPLY_REQUEST_NAME } from '../../shared/reply-options.ts'
import { cutText, squashWhitespace } from '../../shared/text.ts'
import { referencesOfReply } from '../../shared/trim-references.ts'
import { useCompose } from '../composer/compose-store.ts'
import { replyRecipients } from '../composer/recipients/reply-recipients.ts'
import { digestsSettled } from '../insights/digests/digest-queue.ts'
import { recentFailures, rememberFailure } from '../insights/recent-failures.ts'
import { answerTo, type Question } from '../insights/replies/answers.ts'
import { addReplyDraft, recordReplyCheck } from '../insights/replies/reply-queue.ts'
import { loadReplySettings } from '../insights/replies/reply-settings.ts'
import { syncReplyDrafts } from '../insights/replies/sync/sync-reply-drafts.ts'
import { isInSent } from '../mailbox/folders.ts'
import { awaitFolderRoles } from '../mailbox/lookup/spam-or-trash.ts'
import { getBridge } from '../state/bridge.ts'
import { errorMessage } from '../state/error-message.ts'
import { db } from '../store/database.ts'
import { messageIdentity } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import { getFullMessage } from '../store/messages.ts'
import { MAX_REPLY_SNIPPET_CHARS, MAX_REPLY_SUBJECT_CHARS, type ReplyCheck } from '../store/reply-draft.ts'
import { replyObstacle, replyRequest } from './ask-for-reply.ts'
import { ownAddresses } from './own-addresses.ts'
import { MAX_REPLY_MAIL_AGE_MS, replySkipReason } from './skip-rules.ts'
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
  const before = await loadReplySettings()
  const earliest = manual ? 0 : before.autoSince
  if (earliest === null) return NOTHING_DONE
  const now = Date.now()
  const undecided = await undecidedMail(Math.max(now - MAX_REPLY_MAIL_AGE_MS, earliest), before.settings.scope)
  const candidates = await slowestLast(undecided, manual)
  if (candidates.length > 0) await awaitFolderRoles()

  const counts = { drafted: 0, asked: 0 }
  let failed: string | undefined
  for (const candidate of candidates) {
    if (counts.asked >= (manual ? CHECKS_PER_MANUAL_PASS : CHECKS_PER_PASS)) break
    // They may have changed again during the last answer.
    const { settings } = await loadReplySettings()
    if (!manual && !settings.enabled) break
    if ((await stillUndecided([candidate], settings.scope)).length === 0) continue
    if ((await db.replyDrafts.count()) >= MAX_WAITING_REPLY_DRAFTS) return { ...counts, problem: QUEUE_FULL }
    const question = questionOf(candidate, now)
    const verdict = await judgeByRules(candidate.row, question)
    if (verdict === 'skip') await recordReplyCheck(candidate.key, 'skipped', now)
    const mail = verdict === 'ask' && (await getFullMessage(db, candidate.row.id))
    if (!mail) continue

    counts.asked++
    const request = replyRequest(mail, candidate.account, settings, now)
    const answer = await ask(manual ? { ...request, userRequested: true } : request)
    if ('problem' in answer) return { ...counts, ...answer }
    if ('failed' in answer && answer.tooSlow) {
      await rememberFailure(candidate.key)
      // The line may be dead, and the next mail would fare no better.
      return { ...counts, problem: answer.failed }
    }
    if ('failed' in answer) failed = answer.failed
    if (await takeAnswer(candidate, question, answer)) counts.drafted++
  }
  // Whoever asked would take it for "nobody waits".
  return manual && counts.drafted === 0 && failed !== undefined ? { ...counts, problem: failed } : counts
}

/** Mail whose reply took the AI too long waits for a day; when the user asks, it only comes last. */
async function slowestLast(candidates: readonly Candidate[], manual: boolean): Promise<readonly Candidate[]> {
  const known = await recentFailures()
  const { slow = [], others = [] } = Object.groupBy(candidates, ({ key }) => (known.has(key) ? 'slow' : 'others'))
  return manual ? [...others, ...slow] : others
}

/** What a reply remembers of the mail that it answers. */
function questionOf({ row, account }: Candidate, now: number): Question {
  const messageId = row.messageId.trim()
  return {
    account: emailKey(account.email),
    messageId,
    references: referencesOfReply({ ...row, messageId }),
    from: row.from,
    ...replyRecipients(row, [...ownAddresses()], false),
    subject: cutText(row.subject, MAX_REPLY_SUBJECT_CHARS),
    date: row.date,
    snippet: cutText(squashWhitespace(row.snippet), MAX_REPLY_SNIPPET_CHARS),
    createdAt: now,
    updatedAt: now
  }
}

/** "later" leaves the mail to another pass. */
async function judgeByRules(mail: MessageRow, question: Question): Promise<'ask' | 'skip' | 'later'> {
  if (useCompose.getState().draft?.inReplyTo === mail.messageId) return 'later'
  const facts = { mail, selfEmails: ownAddresses(), now: question.createdAt }
  // Most mail is turned away by what its row says, without another read.
  if (replySkipReason(facts) || question.to.length === 0) return 'skip'
  const [insight, answer, superseded] = await Promise.all([
    db.insights.get(mail.id),
    answerTo(question),
    isSuperseded(mail)
  ])
  if (answer === 'unknown') return 'later'
  const newerInThread = superseded || answer === 'sent'
  return replySkipReason({ ...facts, isSpam: insight?.isSpam, newerInThread }) ? 'skip' : 'ask'
}

/**
 * One reply does for all that a person has written; what others ask in the same conversation is theirs. Nor does anyone
 * wait who has had a letter of the user's since, if only as a copy of the answer to somebody else.
 */
async function isSuperseded(mail: MessageRow): Promise<boolean> {
  const isWriter = ({ email }: MailAddress) => sameEmail(email, mail.from.email)
  const thread = await db.messages.where('threadId').equals(mail.threadId).toArray()
  return thread.some(
    (row) =>
      row.date > mail.date &&
      messageIdentity(row) !== messageIdentity(mail) &&
      (isWriter(row.from) || (isInSent(row) && [...row.to, ...row.cc].some(isWriter)))
  )
}

/** A problem would meet the next mail as well; a failure is this mail's alone. */
async function ask(request: ReplyDraftRequest): Promise<ReplyDraftResult | { readonly problem: string }> {
  try {
    return await getBridge().ai.draftReply(request)
  } catch (error) {
    const problem = errorMessage(error, 'Pelliwick AI could not be reached.')
    const isOfThisMail = problem.startsWith(`Invalid ${REPLY_REQUEST_NAME}`)
    console.warn(`[reply-drafts] ${isOfThisMail ? 'could not ask' : 'the pass stopped'}:`, problem)
    return isOfThisMail ? { failed: 'Pelliwick could not check this email for a reply.' } : { problem }
  }
}

/** Answers whether a draft was queued. */
async function takeAnswer({ row, key }: Candidate, question: Question, answer: ReplyDraftResult): Promise<boolean> {
  const decide = (decision: ReplyCheck['decision']) =>
    recordReplyCheck(key, decision, question.createdAt).then(() => false)
  if ('failed' in answer) {
    console.warn('[reply-drafts] could not draft a reply:', answer.failed)
    const count = (failures.get(row.id) ?? 0) + 1
    failures.set(row.id, count)
    return count >= MAX_FAILURES_PER_MAIL && decide('skipped')
  }
  if (answer.draft === '') return decide(answer.need)
  if ((await answerTo(question)) === 'sent') return decide('skipped')

  const need = answer.need === 'optional' ? 'optional' : 'needed'
  const added = await addReplyDraft({ ...question, need, reason: answer.reason, text: answer.draft })
  return added !== undefined
}
