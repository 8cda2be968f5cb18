import type { MailCategory } from '../../shared/categorize.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { accountNameWithEmail } from '../../shared/mail-account.ts'
import { MAIL_CATEGORIES } from '../state/mail-filter.ts'

/** Keeps or drops a category; the last one stays, or the list would show nothing. */
export function toggleCategory(kept: readonly MailCategory[], category: MailCategory): readonly MailCategory[] {
  if (!kept.includes(category)) return MAIL_CATEGORIES.filter((each) => each === category || kept.includes(each))
  return kept.length > 1 ? kept.filter((each) => each !== category) : kept
}

export function toggleAccount(chosen: readonly string[], accountId: string): readonly string[] {
  return chosen.includes(accountId) ? chosen.filter((id) => id !== accountId) : [...chosen, accountId]
}

/** Servers tell apart two accounts of the same address. */
export function accountLabel(account: MailAccount): string {
  const name = accountNameWithEmail(account)
  return account.provider === 'imap' && !account.label ? `${name} (${account.imap.host})` : name
}
