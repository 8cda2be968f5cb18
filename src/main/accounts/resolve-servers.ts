import type { AddAccountInput } from '../../bridge/accounts.ts'
import { type Endpoint, isImapProvider, PROVIDER_PRESETS } from '../../shared/providers.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import { MISSING_SERVERS_MESSAGE } from './account-input.ts'

export interface MailServers {
  readonly imap: Endpoint
  readonly smtp: Endpoint
}

/** The servers of a new password account: the preset's, unless the provider lets the user choose others. */
export function resolveServers({
  provider,
  imap,
  smtp
}: Pick<AddAccountInput, 'provider' | 'imap' | 'smtp'>): MailServers {
  if (provider === 'imap') {
    if (!imap || !smtp) throw new UserFacingError(MISSING_SERVERS_MESSAGE)
    return { imap, smtp }
  }
  const preset = PROVIDER_PRESETS[provider]
  if (!isImapProvider(provider)) return { imap: preset.imap, smtp: preset.smtp }
  return { imap: imap ?? preset.imap, smtp: smtp ?? preset.smtp }
}
