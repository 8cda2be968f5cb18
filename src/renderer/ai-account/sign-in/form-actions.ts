/*
 * Turns the flow's step and typed texts into a form action: a problem found before sending, and a
 * request to the bridge. A request that yields an account hands it to finishSignIn; one that has a
 * code mailed ends in askForCode, which moves the flow to the step where the code is typed. An
 * action keeps the texts it was built with, so it has to be built anew for each submission.
 */
import { getBridge } from '../../state/bridge.ts'
import {
  codeDigits,
  codeProblem,
  credentialsProblem,
  emailProblem,
  newPasswordProblem,
  passwordProblem
} from '../form-checks.ts'
import { type AccountFlow, useAccountFlow } from './account-flow.ts'
import { finishSignIn } from './finish-sign-in.ts'
import { type CodeSent, resendTime, toastCodeResent } from './mailed-code.ts'
import type { FormAction } from './use-account-form.ts'

/** What the submit button does at the flow's step. */
export function submitAction(flow: AccountFlow): FormAction {
  const { ai } = getBridge()
  const { step, password, confirmation } = flow
  // Trimmed once, so that check and request see the same address. Passwords go out exactly as
  // typed.
  const email = flow.email.trim()
  const code = codeDigits(flow.code)
  switch (step.kind) {
    case 'sign-in':
      return {
        problem: credentialsProblem('sign-in', { email, password }),
        request: async () => finishSignIn(await ai.signIn({ email, password }))
      }
    case 'sign-up':
      return signUpAction(email, flow)
    case 'sign-up-code':
      return {
        problem: codeProblem(code),
        // The address is the step's, where the code went, not the text in the email field. The
        // password is still the one from the sign-up step, because moveTo keeps it on the way
        // here.
        request: async () => finishSignIn(await ai.confirmSignUp({ email: step.email, code, password }))
      }
    case 'forgot':
      return sendResetCodeAction(email)
    case 'reset':
      // The code's problem comes first; one with the new password shows only when the code has
      // none.
      return {
        problem: codeProblem(code) ?? newPasswordProblem(password, confirmation),
        async request() {
          const account = await ai.resetPassword({ email: step.email, code, password })
          finishSignIn(account, "Your password was reset. You're signed in.")
        }
      }
    case 'mailbox-code':
      return { problem: codeProblem(code), request: async () => finishSignIn(await ai.confirmMailboxCode(code)) }
    case 'google-link':
      return { problem: passwordProblem(password), request: async () => finishSignIn(await ai.linkGoogle(password)) }
  }
}

export function signUpAction(email: string, { password, confirmation }: AccountFlow): FormAction {
  return {
    problem: credentialsProblem('sign-up', { email, password }, confirmation),
    async request() {
      const result = await getBridge().ai.signUp({ email, password })
      // A service that sends no mail signs in at once.
      if (result.status === 'signed-in') finishSignIn(result.account)
      else if (result.status === 'code-sent') askForCode('sign-up-code', result)
    }
  }
}

export function sendResetCodeAction(email: string): FormAction {
  return {
    problem: emailProblem(email),
    request: async () => askForCode('reset', await getBridge().ai.requestPasswordReset(email))
  }
}

/**
 * Asked from the step it leads to, this is a resend: 'reset' at 'reset' stays there with the typed
 * texts and shows a toast. From 'forgot' it moves on, and moveTo empties the code.
 */
function askForCode(kind: 'sign-up-code' | 'reset', sent: CodeSent): void {
  const { step, update, moveTo } = useAccountFlow.getState()
  update({ resendAt: resendTime(sent) })
  if (step.kind === kind) toastCodeResent(sent)
  else moveTo({ kind, email: sent.email })
}
