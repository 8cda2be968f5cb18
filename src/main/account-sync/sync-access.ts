import { emailKey } from '../../shared/email-address.ts'
import type { ServiceSession } from '../ai/account/session-store.ts'
import type { AiService } from '../ai/ai-service.ts'

/** What the AI account lends to those who sync through it. Without a service address there is no sync. */
export type SyncAccess = Pick<AiService, 'serviceUrl' | 'currentSession' | 'endSession' | 'onSessionChange'>

/** Names the account that cursors and versions belong to; they mean nothing to another. */
export function accountOf({ url, email }: ServiceSession): string {
  return `${url}\n${emailKey(email)}`
}
