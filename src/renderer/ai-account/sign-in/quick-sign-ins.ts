import { SIGN_IN_CANCELLED } from '../../../shared/sign-in-cancelled.ts'
import { getBridge } from '../../state/bridge.ts'
import { errorMessage } from '../../state/error-message.ts'
import { toastError } from '../../state/toast-error.ts'
import { type QuickWay, useAccountFlow } from './account-flow.ts'
import { finishSignIn } from './finish-sign-in.ts'
import { resendTime } from './mailed-code.ts'

// The two ways in without typing. Both may take minutes, and both can be cancelled.

/** What goes wrong is left for the card that is on screen by then. */
export async function runQuickSignIn(way: QuickWay): Promise<void> {
  const { update } = useAccountFlow.getState()
  update({ running: way })
  try {
    const notice = way === 'browser' ? await signInWithGoogle() : await signInWithMailbox(way.accountId)
    if (notice) update({ notice })
  } catch (error) {
    const notice = errorMessage(error, '')
    if (!notice) throw error
    if (notice !== SIGN_IN_CANCELLED) update({ notice })
  } finally {
    update({ running: null })
  }
}

/** Answers null once signed in. Else the flow needs the user, and the text, unless empty, says why. */
export async function signInWithMailbox(accountId: string): Promise<string | null> {
  const result = await getBridge().ai.signInWithMailbox(accountId)
  const { update } = useAccountFlow.getState()
  switch (result.status) {
    case 'signed-in':
      finishSignIn(result.account)
      return null
    case 'code-sent':
    case 'code-needed':
      update({ step: { kind: 'mailbox-code', email: result.email, accountId }, code: '', resendAt: resendTime(result) })
      return ''
    case 'link-required':
      askForLinkPassword(result.email)
      return ''
    case 'account-exists':
      update({ step: { kind: 'sign-in' }, email: result.email, password: '', confirmation: '', code: '' })
      return `An account for ${result.email} already exists. Sign in with its password, or reset the password.`
  }
}

/** Which of the two ways a mailbox takes is the main process's choice. */
export function cancelQuickSignIn(): void {
  const { ai } = getBridge()
  ai.cancelMailbox().catch(toastError)
  ai.cancelGoogle().catch(toastError)
}

/** For a screen that closes. A code that is waited for no longer can still be typed when the next one opens. */
export function giveUpQuickSignIn(): void {
  const { running, step, moveTo } = useAccountFlow.getState()
  if (running === null) return
  cancelQuickSignIn()
  if (step.kind === 'mailbox-code') moveTo({ kind: 'sign-in' })
}

/** Who cancels a sign-in needn't be told that it was cancelled. */
export function ignoreCancellation(error: unknown): void {
  if (errorMessage(error, '') !== SIGN_IN_CANCELLED) throw error
}

async function signInWithGoogle(): Promise<null> {
  const result = await getBridge().ai.signInWithGoogle({ browser: true })
  if (result.status === 'signed-in') finishSignIn(result.account)
  else askForLinkPassword(result.email)
  return null
}

function askForLinkPassword(email: string): void {
  const { update, moveTo } = useAccountFlow.getState()
  update({ email })
  moveTo({ kind: 'google-link', email })
}
