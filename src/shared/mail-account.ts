import type { Endpoint, ProviderKind } from './providers.ts'

/** A mailbox of the user's. Its password or tokens are kept apart and never leave the main process. */
export interface MailAccount {
  readonly id: string
  readonly email: string
  /** The sender name. */
  readonly displayName: string
  /** The user's own name for the account. */
  readonly label?: string
  readonly provider: ProviderKind
  readonly imap: Endpoint
  readonly smtp: Endpoint
  readonly username: string
  /** Absent means a password. */
  readonly authType?: 'password' | 'oauth2'
  /** Absent means IMAP and SMTP. */
  readonly mailTransport?: 'imap' | 'gmail-api'
  readonly createdAt: number
}

/** The user's own name for the account, else its address. */
export function accountName(account: Pick<MailAccount, 'label' | 'email'>): string {
  return account.label?.trim() || account.email
}

export function accountNameWithEmail(account: Pick<MailAccount, 'label' | 'email'>): string {
  const name = accountName(account)
  return name === account.email ? name : `${name} · ${account.email}`
}
