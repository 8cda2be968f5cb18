/*
 * Shows one account as a row with a button that opens and closes its editor, and a menu for the
 * settings, signing in again and removal. Whether the editor is open comes in as a prop, and the
 * row asks the UI store to change it. The editor is mounted only while it is open, so each opening
 * starts with a new draft. Opening it from the menu waits until the menu gives up the focus, or
 * the two would compete for it.
 */
import { Ellipsis, RefreshCw, Settings, Trash2 } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { MailAccount } from '../../shared/mail-account.ts'
import { accountNameWithEmail } from '../../shared/mail-account.ts'
import { isOAuthProvider, providerLabel } from '../../shared/providers.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { MenuContent, MenuItem, MenuRoot, MenuSeparator, MenuTrigger } from '../kit/menu.tsx'
import { ProviderIcon } from '../kit/provider-icon.tsx'
import { FOCUS_RING, rowSeparator } from '../kit/styles.ts'
import { useUi } from '../state/ui.ts'
import { usesPassword } from './account-edit.ts'
import { AccountEditor } from './account-editor.tsx'
import { removeAccount } from './remove-account.ts'

interface AccountRowProps {
  readonly account: MailAccount
  readonly editing: boolean
  /** The account that is signing in again, whichever it is. */
  readonly reconnectingId: string | null
  readonly onReconnect: () => void
}

/** A mailbox in the settings; its editor opens inside it. */
export function AccountRow({ account, editing, reconnectingId, onReconnect }: AccountRowProps) {
  // Only actions are taken from the store, so the row needs no subscription to it.
  const { openSettings, closeAccountSettings } = useUi.getState()
  const row = useRef<HTMLDivElement>(null)
  // Effects run once the editor is in the page, so its height counts. With "nearest" the list
  // moves no further than it must, and not at all if the row is in view already.
  useEffect(() => {
    if (editing) row.current?.scrollIntoView({ block: 'nearest' })
  }, [editing])

  const openEditor = () => {
    // An editor that is open already won't mount again, so its autofocus can't help; the row's
    // first input gets the focus instead.
    if (editing) row.current?.querySelector('input')?.focus()
    else openSettings('accounts', account.id)
  }
  return (
    <div ref={row} className={rowSeparator}>
      <div className="flex items-center gap-2">
        <button
          type="button"
          aria-label={`Edit ${account.email}`}
          aria-expanded={editing}
          onClick={() => (editing ? openSettings('accounts') : openSettings('accounts', account.id))}
          className={`flex min-w-0 flex-1 items-center gap-3.5 rounded-xl py-3 text-left ${FOCUS_RING}`}
        >
          <span className="grid size-9 shrink-0 place-items-center rounded-full bg-surface">
            <ProviderIcon kind={account.provider} size={20} />
          </span>
          <span className="min-w-0 flex-1">
            <span className="block truncate text-muted text-xs">
              {providerLabel(account.provider)} · {usesPassword(account) ? 'Password' : 'OAuth'} · {account.imap.host}
            </span>
            <span className="block truncate font-medium">{accountNameWithEmail(account)}</span>
          </span>
        </button>
        <AccountMenu
          account={account}
          reconnectingId={reconnectingId}
          onReconnect={onReconnect}
          onOpenSettings={openEditor}
        />
      </div>
      {editing && <AccountEditor account={account} onClose={() => closeAccountSettings(account.id)} />}
    </div>
  )
}

interface AccountMenuProps extends Pick<AccountRowProps, 'account' | 'reconnectingId' | 'onReconnect'> {
  readonly onOpenSettings: () => void
}

/**
 * Reconnect depends on the provider and not on how the account signs in now, so a Gmail account
 * with a password has it too. It is disabled in each row as long as any account is signing in, but
 * only that account's row says so.
 */
function AccountMenu({ account, reconnectingId, onReconnect, onOpenSettings }: AccountMenuProps) {
  // Carries the choice from the menu item to the moment the menu closes. It is a ref because
  // nothing on the screen depends on it.
  const opensSettings = useRef(false)
  return (
    <MenuRoot>
      <MenuTrigger>
        <IconButton label={`More options for ${account.email}`} size="sm">
          <Ellipsis size={18} />
        </IconButton>
      </MenuTrigger>
      <MenuContent
        onCloseAutoFocus={(event) => {
          // Closed in any other way, the menu returns the focus to its button as usual.
          if (!opensSettings.current) return
          // Left set, it would open the editor at the next closing of the menu, even after Escape.
          opensSettings.current = false
          // The focus belongs in the editor and not back on the menu's button.
          event.preventDefault()
          onOpenSettings()
        }}
      >
        <MenuItem
          icon={<Settings size={16} />}
          onSelect={() => {
            // Just a note for onCloseAutoFocus, which does the opening.
            opensSettings.current = true
          }}
        >
          Account Settings…
        </MenuItem>
        {isOAuthProvider(account.provider) && (
          <MenuItem icon={<RefreshCw size={16} />} disabled={reconnectingId !== null} onSelect={onReconnect}>
            {reconnectingId === account.id ? 'Signing in…' : 'Reconnect'}
          </MenuItem>
        )}
        <MenuSeparator />
        <MenuItem danger icon={<Trash2 size={16} />} onSelect={() => void removeAccount(account)}>
          Remove Account…
        </MenuItem>
      </MenuContent>
    </MenuRoot>
  )
}
