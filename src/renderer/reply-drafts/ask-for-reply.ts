import type { ReplyDraftRequest } from '../../bridge/ai.ts'
import { AI_MAIL_LIMITS } from '../../shared/ai-limits.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { REPLY_SIGN_IN_MESSAGE } from '../../shared/reply-options.ts'
import { cutText } from '../../shared/text.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import { canUseAi, hasAiAccess, wayToAi } from '../insights/ai-access.ts'
import { handleAiQuotaError } from '../insights/ai-quota.ts'
import { addressesForAi, mailForAi } from '../insights/mail-for-ai.ts'
import { loadReplySettings, type ReplyDraftSettings } from '../insights/replies/reply-settings.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { resolveSummaryLanguage } from '../state/languages.ts'
import { toastError } from '../state/toast-error.ts'
import type { StoredMessage } from '../store/message-row.ts'

export const WRITING_FAILED = 'Pelliwick AI could not write the reply.'

/** Why no reply can be drafted now. */
export function replyObstacle(): string | undefined {
  const { ai } = useApp.getState()
  if (canUseAi(ai)) return undefined
  return hasAiAccess(ai)
    ? 'Your Pelliwick AI quota is used up, so no replies can be drafted right now.'
    : wayToAi(REPLY_SIGN_IN_MESSAGE).text
}

/** For what the user asked for: if it can't be done, they are told. */
export function canWriteReply(): boolean {
  const problem = replyObstacle()
  if (problem !== undefined) reportReplyProblem(new UserFacingError(problem))
  return problem === undefined
}

export function reportReplyProblem(error: unknown): void {
  if (!handleAiQuotaError(error, 'reply')) toastError(error, WRITING_FAILED)
}

export function replyRequest(
  mail: StoredMessage,
  account: MailAccount,
  { tone, length, language, scope, instructions }: ReplyDraftSettings,
  now: number
): ReplyDraftRequest {
  return {
    mail: { ...mailForAi(mail), cc: addressesForAi(mail.cc) },
    tone,
    length,
    language,
    optional: scope === 'all',
    instructions,
    reasonLanguage: resolveSummaryLanguage(useApp.getState().prefs.summaryLanguage),
    now,
    // Never the address in place of a missing name: the reply would be signed with it.
    userName: cutText(account.displayName, AI_MAIL_LIMITS.userName),
    userEmail: cutText(account.email, AI_MAIL_LIMITS.address)
  }
}

/** A reply to this very mail, whether the AI thinks that it needs one or not. */
export async function writeReply(mail: StoredMessage, account: MailAccount) {
  const { settings } = await loadReplySettings()
  const request = replyRequest(mail, account, settings, Date.now())
  const answer = await getBridge().ai.draftReply({ ...request, userRequested: true, force: true })
  if ('failed' in answer) throw new UserFacingError(answer.failed)
  return { text: answer.draft, reason: answer.reason, settings }
}
