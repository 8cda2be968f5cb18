import { z } from 'zod'
import { AI_PLANS } from '../../../bridge/ai-account.ts'
import type { SecretStore } from '../../storage/secret-store.ts'
import { SecretRecord } from '../secret-record.ts'

const storedSession = z.object({
  token: z.string().min(1),
  email: z.string(),
  plan: z.enum(AI_PLANS),
  hasPassword: z.boolean().exactOptional(),
  google: z.boolean().exactOptional()
})

/** The token, and what is shown of the account while the service can't be asked. */
export type AiSession = Readonly<z.infer<typeof storedSession>>

/** The session as other features borrow it. */
export interface ServiceSession {
  readonly url: string
  readonly token: string
  readonly email: string
}

export function sessionStore(secrets: SecretStore): SecretRecord<AiSession> {
  return new SecretRecord(secrets, {
    key: 'ai:session',
    check: (value) => storedSession.safeParse(value).data ?? null,
    unreadable: ['session', 'ignoring an unreadable saved session'],
    refusal: 'Refusing to save an incomplete session.'
  })
}
