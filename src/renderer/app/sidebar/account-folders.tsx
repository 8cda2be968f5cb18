import type { MailAccount } from '../../../shared/mail-account.ts'
import { FolderIcon, SmartLabelIcon } from '../../kit/icons.tsx'
import { Spinner } from '../../kit/spinner.tsx'
import { linkButton } from '../../kit/styles.ts'
import { folderDisplayName } from '../../mailbox/folder-names.ts'
import type { OrderedFolder } from '../../mailbox/folder-order.ts'
import { loadFolders, useFolders } from '../../mailbox/folders.ts'
import { useUi } from '../../state/ui.ts'
import { folderIndent, NESTED_INDENT } from './indents.ts'
import { SidebarItem } from './sidebar-item.tsx'

const GMAIL_LABEL_INDENT = 42
const STATUS_INDENT = 30

/** The folders of an account but its inbox, which is the account's own row. */
export function AccountFolders({ account }: { readonly account: MailAccount }) {
  const list = useFolders(({ lists }) => lists[account.id])
  if (list?.status !== 'ready') return <FolderListStatus accountId={account.id} failed={list?.status === 'error'} />

  const folders = list.folders.filter(({ path, specialUse }) => path !== 'INBOX' && specialUse !== 'inbox')
  const starred = folders.filter(({ specialUse }) => specialUse === 'flagged')
  const special = folders.filter(({ specialUse }) => specialUse && specialUse !== 'flagged')
  const regular = folders.filter(({ specialUse }) => !specialUse)
  const isGmail = account.provider === 'gmail'
  const rows = (shown: readonly OrderedFolder[]) =>
    shown.map((folder) => <FolderRow key={folder.path} accountId={account.id} folder={folder} />)
  return (
    <fieldset aria-label={`${account.email} folders`} className="flex flex-col gap-0.5">
      {rows(starred)}
      {isGmail && regular.length > 0 && <GmailLabels accountId={account.id} folders={regular} />}
      {rows(special)}
      {!isGmail && rows(regular)}
    </fieldset>
  )
}

interface FolderRowProps {
  readonly accountId: string
  readonly folder: OrderedFolder
  readonly baseIndent?: number
}

function FolderRow({ accountId, folder, baseIndent = NESTED_INDENT }: FolderRowProps) {
  const { path, specialUse, depth } = folder
  const active = useUi(({ view }) => view.kind === 'folder' && view.accountId === accountId && view.folder === path)
  return (
    <SidebarItem
      icon={<FolderIcon specialUse={specialUse} size={19} />}
      label={folderDisplayName(folder)}
      tooltip={path}
      indent={folderIndent(depth, baseIndent)}
      active={active}
      onClick={() => useUi.getState().setView({ kind: 'folder', accountId, folder: path })}
    />
  )
}

/** Gmail's labels are many; they stay folded until they are wanted. */
function GmailLabels({
  accountId,
  folders
}: {
  readonly accountId: string
  readonly folders: readonly OrderedFolder[]
}) {
  const key = `labels:${accountId}`
  const expanded = useUi(({ expandedNav }) => expandedNav.includes(key))
  const active = useUi(
    ({ view }) =>
      !expanded &&
      view.kind === 'folder' &&
      view.accountId === accountId &&
      folders.some(({ path }) => path === view.folder)
  )
  return (
    <>
      <SidebarItem
        icon={<SmartLabelIcon color="currentColor" size={19} />}
        label="Labels"
        indent={NESTED_INDENT}
        expanded={expanded}
        active={active}
        onClick={() => useUi.getState().toggleNavExpanded(key)}
      />
      {expanded &&
        folders.map((folder) => (
          <FolderRow key={folder.path} accountId={accountId} folder={folder} baseIndent={GMAIL_LABEL_INDENT} />
        ))}
    </>
  )
}

function FolderListStatus({ accountId, failed }: { readonly accountId: string; readonly failed: boolean }) {
  return (
    <p
      role="status"
      style={{ paddingLeft: STATUS_INDENT }}
      className="flex min-h-8 items-center gap-2 text-muted text-sm"
    >
      {failed ? (
        <>
          Couldn’t load folders.
          <button type="button" className={linkButton} onClick={() => void loadFolders(accountId)}>
            Retry
          </button>
        </>
      ) : (
        <>
          <Spinner size={14} />
          Loading folders…
        </>
      )}
    </p>
  )
}
