import type { MailAccount } from '../../../shared/mail-account.ts'
import { type ProviderKind, providerLabel } from '../../../shared/providers.ts'
import type { View } from '../../state/view.ts'

export interface AccountGroup {
  readonly provider: ProviderKind
  readonly label: string
  readonly accounts: readonly MailAccount[]
}

/** One group for each provider, in the order of their first accounts. */
export function groupAccounts(accounts: readonly MailAccount[]): readonly AccountGroup[] {
  return Array.from(
    Map.groupBy(accounts, ({ provider }) => provider),
    ([provider, members]) => ({ provider, label: providerLabel(provider), accounts: members })
  )
}

/** Whether the view shows something of the account. */
export function isInAccount(view: View, accountId: string): boolean {
  return (view.kind === 'account' || view.kind === 'folder') && view.accountId === accountId
}
