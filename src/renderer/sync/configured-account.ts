import { ACCOUNT_REMOVED, ACCOUNT_UNKNOWN } from '../../shared/account-gone.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { accountById, useApp } from '../state/app.ts'

/** Whether a failure only tells that the account is gone, which the user knows. */
export function isAccountRemoved(reason: unknown): boolean {
  return reason instanceof Error && (reason.message === ACCOUNT_REMOVED || reason.message === ACCOUNT_UNKNOWN)
}

/** The account as it is configured now. */
export function configuredAccount(accountId: string): MailAccount {
  const account = accountById(useApp.getState().accounts, accountId)
  if (!account) throw new Error(ACCOUNT_REMOVED)
  return account
}

export function usesGmailApi({ mailTransport }: Pick<MailAccount, 'mailTransport'>): boolean {
  return mailTransport === 'gmail-api'
}
