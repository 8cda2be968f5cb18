import { CircleUser, Plus, Settings, Trash2 } from 'lucide-react'
import { useEffect, useMemo } from 'react'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { accountName } from '../../../shared/mail-account.ts'
import { ADD_ACCOUNT_PROVIDERS } from '../../../shared/providers.ts'
import { removeAccount } from '../../accounts/remove-account.ts'
import { ContextMenuItem, ContextMenuSeparator, ContextMenuSub } from '../../kit/context-menu.tsx'
import { IconButton } from '../../kit/icon-button.tsx'
import { ProviderIcon } from '../../kit/provider-icon.tsx'
import { loadFolders } from '../../mailbox/folders.ts'
import { useCount } from '../../mailbox/use-counts.ts'
import { accountGroupKey } from '../../state/account-group-key.ts'
import { useApp } from '../../state/app.ts'
import { useUi } from '../../state/ui.ts'
import { AccountBadge } from './account-badge.tsx'
import { AccountFolders } from './account-folders.tsx'
import { type AccountGroup, groupAccounts, isInAccount } from './account-groups.ts'
import { NESTED_INDENT } from './indents.ts'
import { SidebarItem, SidebarSection } from './sidebar-item.tsx'

export function AccountsSection() {
  const accounts = useApp(({ accounts }) => accounts)
  const groups = useMemo(() => groupAccounts(accounts), [accounts])
  return (
    <SidebarSection
      title="Accounts"
      action={
        <IconButton label="Add account" className="size-7" onClick={() => useUi.getState().setAddAccountOpen(true)}>
          <Plus size={17} />
        </IconButton>
      }
    >
      {groups.map((group) => (
        <AccountGroupNav key={group.provider} group={group} />
      ))}
    </SidebarSection>
  )
}

function AccountGroupNav({ group }: { readonly group: AccountGroup }) {
  const { provider, label, accounts } = group
  const key = accountGroupKey(provider)
  const expanded = useUi(({ expandedNav }) => expandedNav.includes(key))
  const active = useUi(({ view }) => !expanded && accounts.some(({ id }) => isInAccount(view, id)))

  useEffect(() => {
    if (expanded) for (const { id } of accounts) void loadFolders(id)
  }, [expanded, accounts])

  return (
    <>
      <SidebarItem
        icon={<ProviderIcon kind={provider} />}
        label={label}
        expanded={expanded}
        active={active}
        onClick={() => useUi.getState().toggleNavExpanded(key)}
        menu={<AccountGroupMenu group={group} />}
      />
      {expanded &&
        accounts.map((account) => (
          <div key={account.id} className="flex flex-col gap-0.5">
            <AccountItem account={account} />
            <AccountFolders account={account} />
          </div>
        ))}
    </>
  )
}

function AccountItem({ account }: { readonly account: MailAccount }) {
  const active = useUi(({ view }) => view.kind === 'account' && view.accountId === account.id)
  const unread = useCount(({ byAccount }) => byAccount.get(account.id))
  return (
    <SidebarItem
      icon={<AccountBadge account={account} />}
      label={accountName(account)}
      tooltip={account.email}
      indent={NESTED_INDENT}
      count={unread}
      active={active}
      onClick={() => useUi.getState().setView({ kind: 'account', accountId: account.id })}
      menu={
        <>
          <ContextMenuItem icon={<Settings size={16} />} onSelect={() => openAccountSettings(account)}>
            Account Settings…
          </ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem danger icon={<Trash2 size={16} />} onSelect={() => void removeAccount(account)}>
            Remove Account…
          </ContextMenuItem>
        </>
      }
    />
  )
}

function AccountGroupMenu({ group: { provider, label, accounts } }: { readonly group: AccountGroup }) {
  const { setAddAccountOpen } = useUi.getState()
  const offered = ADD_ACCOUNT_PROVIDERS.find((kind) => kind === provider)
  const [only, ...others] = accounts
  return (
    <>
      <ContextMenuItem icon={<Plus size={16} />} onSelect={() => setAddAccountOpen(true, offered)}>
        {offered ? `Add ${label} Account…` : 'Add Account…'}
      </ContextMenuItem>
      {only && others.length === 0 ? (
        <ContextMenuItem icon={<Settings size={16} />} onSelect={() => openAccountSettings(only)}>
          Account Settings…
        </ContextMenuItem>
      ) : (
        <ContextMenuSub icon={<Settings size={16} />} label="Account Settings">
          {accounts.map((account) => (
            <ContextMenuItem
              key={account.id}
              icon={<CircleUser size={16} />}
              onSelect={() => openAccountSettings(account)}
            >
              {accountName(account)}
            </ContextMenuItem>
          ))}
        </ContextMenuSub>
      )}
    </>
  )
}

function openAccountSettings({ id }: MailAccount): void {
  useUi.getState().openSettings('accounts', id)
}
