import type { AiAccount } from '../../../bridge/ai-account.ts'
import { SIGN_IN_CANCELLED } from '../../../shared/sign-in-cancelled.ts'
import type { AiService } from '../ai-service.ts'
import { AiUserError } from '../errors.ts'
import type { AiSession } from './session-store.ts'
import { revoke } from './sign-in.ts'

export function throwIfCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new AiUserError(SIGN_IN_CANCELLED)
}

/** The work's result, or null as soon as the signal is aborted. What can't be stopped goes on unheard. */
export function untilAborted<Result>(signal: AbortSignal, work: Promise<Result>): Promise<Result | null> {
  return new Promise((resolve, reject) => {
    const giveUp = () => resolve(null)
    if (signal.aborted) giveUp()
    signal.addEventListener('abort', giveUp)
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', giveUp))
  })
}

/** Who has cancelled while the service was answering stays signed out, and the service gets its session back. */
export function openUnlessCancelled(ai: AiService, session: AiSession, signal: AbortSignal): Promise<AiAccount> {
  if (signal.aborted) void revoke(ai, session.token)
  throwIfCancelled(signal)
  return ai.open(session)
}
