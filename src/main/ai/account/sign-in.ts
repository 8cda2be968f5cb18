import type { AiAccount, Credentials } from '../../../bridge/ai.ts'
import type { AiService } from '../ai-service.ts'
import { logAiError } from '../errors.ts'

export function normalizeEmail(email: string): string {
  return email.trim().toLowerCase()
}

export async function signIn(ai: AiService, { email, password }: Credentials): Promise<AiAccount> {
  ai.assertSessionStorage()
  return ai.open(await ai.accounts.login({ email: normalizeEmail(email), password }))
}

/** The session is forgotten first, so that signing out works offline. */
export async function signOut(ai: AiService): Promise<AiAccount> {
  const session = ai.currentSession()
  ai.forget()
  if (session)
    await ai.accounts.logout(session.token).catch((error) => logAiError('sign-out on the service failed', error))
  return ai.getAccount()
}
