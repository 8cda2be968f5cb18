/*
 * Carries out the user's account actions against the service and keeps the local session in step.
 * Each way of signing in checks first that a session can be stored, sends the email in its
 * emailKey form, and passes the session it gets to `ai.open`, which saves it and returns the
 * account. The other actions start from the session already held.
 */
import type { AiAccount, CodeAndPassword, Credentials, SignInResult } from '../../../bridge/ai-account.ts'
import { emailKey } from '../../../shared/email-address.ts'
import type { AiService } from '../ai-service.ts'
import { AiUserError, logAiError } from '../errors.ts'
import type { ServiceSession } from './session-store.ts'

export const CHANGE_PASSWORD_SIGN_IN_MESSAGE = 'Sign in to Pelliwick AI to change your password.'

export async function signIn(ai: AiService, { email, password }: Credentials): Promise<AiAccount> {
  ai.assertSessionStorage()
  return ai.open(await ai.accounts.login({ email: emailKey(email), password }))
}

/** A service that sends no mail answers with a session at once. */
export async function signUp(ai: AiService, { email, password }: Credentials): Promise<SignInResult> {
  ai.assertSessionStorage()
  const answer = await ai.accounts.register({ email: emailKey(email), password })
  // Only an answer with a token is a session to open; any other goes back to the caller as it is,
  // and nothing is saved.
  return 'token' in answer ? { status: 'signed-in', account: await ai.open(answer) } : answer
}

export async function confirmSignUp(ai: AiService, { email, code, password }: CodeAndPassword): Promise<AiAccount> {
  ai.assertSessionStorage()
  return ai.open(await ai.accounts.confirmSignUp(emailKey(email), code, password))
}

export async function requestPasswordReset(ai: AiService, address: string) {
  ai.assertSessionStorage()
  const { email, resendAfterSeconds } = await ai.accounts.forgotPassword(emailKey(address))
  return { email, resendAfterSeconds }
}

/** The service ends every session of the account, and hands back a new one. */
export async function resetPassword(ai: AiService, { email, code, password }: CodeAndPassword): Promise<AiAccount> {
  ai.assertSessionStorage()
  return ai.open(await ai.accounts.resetPassword(emailKey(email), code, password))
}

export async function changePassword(ai: AiService, currentPassword: string, newPassword: string): Promise<void> {
  const { token } = requireSession(ai, CHANGE_PASSWORD_SIGN_IN_MESSAGE)
  // The same token goes to the call and to `onService`, so a refusal that arrives after a new
  // sign-in doesn't end the newer session.
  await ai.onService(token, () => ai.accounts.changePassword(token, currentPassword, newPassword))
}

/** The session is forgotten first, so that signing out works offline. */
export async function signOut(ai: AiService): Promise<AiAccount> {
  // Must be read before `forget`, which clears the record and with it the token that `revoke`
  // needs.
  const session = ai.currentSession()
  ai.forget()
  if (session) await revoke(ai, session.token)
  return ai.getAccount()
}

/**
 * A failed logout is logged and not passed on, so `signOut` still returns the account.
 */
export function revoke(ai: AiService, token: string): Promise<void> {
  return ai.accounts.logout(token).catch((error) => logAiError('sign-out on the service failed', error))
}

export function requireSession(ai: AiService, signInMessage: string): ServiceSession {
  const session = ai.currentSession()
  if (!session) throw new AiUserError(signInMessage)
  return session
}
