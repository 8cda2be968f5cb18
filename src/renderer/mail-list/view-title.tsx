import type { ReactNode } from 'react'
import { accountNameWithEmail } from '../../shared/mail-account.ts'
import { providerLabel } from '../../shared/providers.ts'
import { useLabels } from '../insights/labels/use-labels.ts'
import { FolderIcon, SmartLabelIcon } from '../kit/icons.tsx'
import { linkButton } from '../kit/styles.ts'
import { folderDisplayName, folderLeafName, SPECIAL_NAMES } from '../mailbox/folder-names.ts'
import { loadMissingFolderLists, readyFolders, useFolders } from '../mailbox/folders.ts'
import { accountById, useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import type { MailboxRole } from '../state/view.ts'

/** What the list shows, where the sidebar alone doesn't tell. */
export function ViewTitle() {
  const view = useUi(({ view }) => view)
  switch (view.kind) {
    case 'label':
      return <LabelTitle labelId={view.labelId} />
    case 'account':
      return <AccountTitle accountId={view.accountId} />
    case 'folder':
      return <FolderTitle accountId={view.accountId} path={view.folder} />
    case 'mailbox':
      return <MailboxTitle role={view.role} />
    case 'inbox':
      return <h1 className="sr-only">Inbox</h1>
    default:
      return null
  }
}

function LabelTitle({ labelId }: { readonly labelId: string }) {
  const label = useLabels()?.find(({ id }) => id === labelId)
  return label && <FolderTitleBar icon={<SmartLabelIcon color={label.color} />} title={label.name} />
}

function AccountTitle({ accountId }: { readonly accountId: string }) {
  const account = useApp(({ accounts }) => accountById(accounts, accountId))
  if (!account) return null
  return (
    <h1 className="truncate px-5 pb-2 text-muted">
      {providerLabel(account.provider)} · {accountNameWithEmail(account)}
    </h1>
  )
}

function FolderTitle({ accountId, path }: { readonly accountId: string; readonly path: string }) {
  const email = useApp(({ accounts }) => accountById(accounts, accountId)?.email)
  const folder = useFolders(({ lists }) => readyFolders(lists, accountId).find((each) => each.path === path))
  return (
    <FolderTitleBar
      icon={<FolderIcon specialUse={folder?.specialUse} size={19} />}
      title={folder ? folderDisplayName(folder) : folderLeafName(path)}
      detail={email}
    />
  )
}

function MailboxTitle({ role }: { readonly role: MailboxRole }) {
  return (
    <>
      <FolderTitleBar
        icon={<FolderIcon specialUse={role} size={19} />}
        title={SPECIAL_NAMES[role]}
        detail="All accounts"
      />
      <MissingFoldersNotice />
    </>
  )
}

interface FolderTitleBarProps {
  readonly icon: ReactNode
  readonly title: string
  readonly detail?: string | undefined
}

function FolderTitleBar({ icon, title, detail }: FolderTitleBarProps) {
  return (
    <div className="flex shrink-0 items-center gap-2 px-5 pb-2">
      <span className="flex text-muted">{icon}</span>
      <h1 className="truncate font-bold text-lg">{title}</h1>
      {detail && <span className="min-w-0 flex-1 truncate pt-0.5 text-muted text-sm">{detail}</span>}
    </div>
  )
}

function MissingFoldersNotice() {
  const accounts = useApp(({ accounts }) => accounts)
  const lists = useFolders(({ lists }) => lists)
  const failed = accounts.filter(({ id }) => lists[id]?.status === 'error')
  if (failed.length === 0) return null
  return (
    <p role="status" className="px-5 pb-2 text-muted text-sm">
      Couldn’t load the folders of {failed.map(({ email }) => email).join(', ')}, so their mail isn’t listed.{' '}
      <button type="button" className={linkButton} onClick={() => loadMissingFolderLists(accounts.map(({ id }) => id))}>
        Retry
      </button>
    </p>
  )
}
