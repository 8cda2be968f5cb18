import type { DigestRequest } from '../../../bridge/ai.ts'
import { AI_MAIL_LIMITS } from '../../../shared/ai-limits.ts'
import { cutText } from '../../../shared/text.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { accountById, useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { resolveSummaryLanguage } from '../../state/languages.ts'
import { db } from '../../store/database.ts'
import { discoveryCount } from '../../store/labels.ts'
import type { StoredMessage } from '../../store/message-row.ts'
import { getFullMessage } from '../../store/messages.ts'
import { saveDigest } from '../../store/save-digest.ts'
import { invitationForAi, labelsForAi, mailForAi, userForAi } from '../mail-for-ai.ts'
import { settleRsvpTodos, suggestOutdatedTodosDone } from '../meeting-todos.ts'
import { recentFailures, rememberFailure } from '../recent-failures.ts'
import { needsDigest } from './needs-digest.ts'

const KEPT_SUMMARY_MESSAGE = 'Pelliwick AI is not available right now, so the summary was kept.'

export interface DigestRun {
  readonly userRequested: boolean
  /** Writes the summary anew, even where there is one. */
  readonly replace: boolean
}

/**
 * Has one mail digested and stores the result, unless the mail has gone or got its summary while it waited. Answers
 * when to ask again if the AI gets too many requests.
 */
export async function runDigest(mailId: string, { userRequested, replace }: DigestRun): Promise<number | undefined> {
  if (!replace && !needsDigest(await db.insights.get(mailId))) return
  if (!userRequested && (await recentFailures()).has(mailId)) return
  const message = await getFullMessage(db, mailId)
  if (!message) return
  const hadAccount = hasAccount(message)
  const discoveries = await discoveryCount(db)
  const answer = await getBridge().ai.digest(await digestRequest(message, userRequested))
  if ('waitUntil' in answer) return answer.waitUntil
  if ('failed' in answer) {
    await rememberFailure(mailId)
    throw new UserFacingError(answer.failed)
  }
  // Nothing may stay of a mailbox that was removed meanwhile.
  if (hadAccount && !hasAccount(message)) return
  const stored = await saveDigest(db, message, answer, { replace, discoveries })
  if (message.calendar) {
    await suggestOutdatedTodosDone(message)
    // The user may have answered the invitation while the AI was reading it.
    const status = (await db.messages.get(mailId))?.calendar?.status
    if (status && status !== message.calendar.status) await settleRsvpTodos(mailId, status)
  }
  if (!stored && replace) throw new Error(KEPT_SUMMARY_MESSAGE)
}

function hasAccount({ accountId }: StoredMessage): boolean {
  return accountById(useApp.getState().accounts, accountId) !== undefined
}

async function digestRequest(message: StoredMessage, userRequested: boolean): Promise<DigestRequest> {
  const { id, accountId, hasListUnsubscribe, calendar } = message
  return {
    mail: {
      id: cutText(id, AI_MAIL_LIMITS.id),
      ...mailForAi(message),
      hasListUnsubscribe,
      ...(calendar && { calendar: invitationForAi(calendar) })
    },
    labels: labelsForAi(await db.labels.toArray()),
    language: resolveSummaryLanguage(useApp.getState().prefs.summaryLanguage),
    now: Date.now(),
    ...userForAi(accountId),
    userRequested
  }
}
