/*
 * Lists the connected mail accounts in the settings, with ways to add one, edit one or sign in
 * again. The accounts come from the app store and the id of the edited one from the UI store; only
 * the id of the account that is signing in again is local state. A reconnect goes from a row
 * through the bridge to the browser, then refreshes the account list and reads the mailbox again.
 * Cancelling is a separate bridge call, and the status line goes away once the pending reconnect
 * has ended.
 */
import { useState } from 'react'
import type { MailAccount } from '../../shared/mail-account.ts'
import { isOAuthProvider } from '../../shared/providers.ts'
import { AiAccountCard } from '../ai-account/settings/ai-account-card.tsx'
import { AddButton, SettingsCard, SettingsSection } from '../kit/settings-widgets.tsx'
import { linkButton, pillTinted } from '../kit/styles.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { AccountRow } from './account-row.tsx'
import { refreshAccounts } from './refresh-accounts.ts'
import { readAgain } from './save-account-settings.ts'

/** The settings' Account page. */
export function AccountsSettingsTab() {
  const hasAiService = useApp(({ hasAiService }) => hasAiService)
  return (
    <>
      {hasAiService && (
        <SettingsSection title="Pelliwick Account">
          <AiAccountCard />
        </SettingsSection>
      )}
      <ConnectedAccounts />
    </>
  )
}

function ConnectedAccounts() {
  const accounts = useApp(({ accounts }) => accounts)
  const editedId = useUi(({ settings }) => settings.accountId)
  // One id for the whole list, null while no sign-in runs. Each row gets it, not just the one that
  // is reconnecting.
  const [reconnectingId, setReconnectingId] = useState<string | null>(null)
  const addAccount = () => useUi.getState().setAddAccountOpen(true)

  const reconnect = async (account: MailAccount) => {
    setReconnectingId(account.id)
    // reconnectAccount catches its own failures, so the id is cleared after a failed sign-in as
    // well as a successful one.
    await reconnectAccount(account)
    setReconnectingId(null)
  }
  return (
    <SettingsSection title="Connected Email Accounts" action={<AddButton label="Add account" onClick={addAccount} />}>
      <SettingsCard>
        {accounts.map((account) => (
          <AccountRow
            key={account.id}
            account={account}
            editing={account.id === editedId}
            reconnectingId={reconnectingId}
            onReconnect={() => void reconnect(account)}
          />
        ))}
        {accounts.length === 0 && (
          <div className="flex flex-col items-start gap-3 py-4">
            <p className="text-muted">No email accounts yet. Add one to start syncing mail.</p>
            <button type="button" className={pillTinted} onClick={addAccount}>
              Add account
            </button>
          </div>
        )}
      </SettingsCard>
      {reconnectingId !== null && (
        <p role="status" className="text-muted">
          Finish sign-in in your browser.{' '}
          <button type="button" className={linkButton} onClick={() => void cancelSignIn()}>
            Cancel sign-in
          </button>
        </p>
      )}
    </SettingsSection>
  )
}

/** Signs in again in the browser, and reads the mailbox with what that allows. */
async function reconnectAccount({ id, email, provider }: MailAccount): Promise<void> {
  // Accounts that sign in with a password end here without a toast. The check also narrows the
  // provider to the type that connectOAuth takes.
  if (!isOAuthProvider(provider)) return
  try {
    await getBridge().accounts.connectOAuth({ provider, accountId: id })
    // A failed refresh skips both the success toast and the new read, and shows an error toast
    // instead.
    await refreshAccounts()
    useUi.getState().pushToast({ message: `Reconnected ${email}` })
    readAgain(id)
  } catch (error) {
    toastError(error)
  }
}

/**
 * Leaves reconnectingId alone: the status line stays until the connectOAuth call in
 * reconnectAccount settles.
 */
async function cancelSignIn(): Promise<void> {
  try {
    await getBridge().accounts.cancelOAuth()
  } catch (error) {
    toastError(error)
  }
}
