/*
 * Lays out the docked sidebar from top to bottom: a bar to drag the window by, the Compose button,
 * the scrolling lists and a footer with the user. Only the lists scroll; they take the height that
 * the other parts leave. The width lives in the UI store: it is read here for the column and
 * passed to the resize handle along with the store's setter.
 */
import { PanelLeftClose } from 'lucide-react'
import { APP_NAME } from '../../../shared/product.ts'
import { openComposer } from '../../composer/open-composer.ts'
import { Avatar } from '../../kit/avatar.tsx'
import { IconButton } from '../../kit/icon-button.tsx'
import { ComposeIcon } from '../../kit/icons.tsx'
import { ResizeHandle } from '../../kit/resize-handle.tsx'
import { FOCUS_RING } from '../../kit/styles.ts'
import { currentUser, useApp } from '../../state/app.ts'
import { comboLabel } from '../../state/key-labels.ts'
import { currentOs } from '../../state/platform.ts'
import { useUi } from '../../state/ui.ts'
import { AccountsSection } from './accounts-section.tsx'
import { LabelsSection } from './labels-section.tsx'
import { MailboxNav } from './mailbox-nav.tsx'
import { SettingsButton } from './settings-button.tsx'
import { ThemeToggle } from './theme-toggle.tsx'

/** The docked navigation column. */
export function Sidebar() {
  // The column's min-w-[200px] still applies to this inline width, so a stored 150 would be drawn
  // as 200.
  const width = useUi(({ paneWidths }) => paneWidths.sidebar)
  // On a Mac the panel is part of the window's frame, elsewhere it floats inside.
  const shape =
    currentOs() === 'mac'
      ? 'border-line border-r-[0.5px]'
      : 'my-2 ml-2 rounded-3xl border-[0.5px] border-line shadow-soft'
  return (
    <aside aria-label="Sidebar" style={{ width }} className={`relative flex min-w-[200px] flex-col bg-panel ${shape}`}>
      <SidebarTopBar />
      <div className="px-3 pb-2">
        <button
          type="button"
          onClick={() => void openComposer('new')}
          className={`no-drag flex h-10 w-full items-center justify-center gap-2 rounded-full border-[0.5px] border-line bg-surface font-medium shadow-soft transition-colors hover:bg-raised ${FOCUS_RING}`}
        >
          <span className="text-accent-ink">
            <ComposeIcon size={20} />
          </span>
          Compose
        </button>
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto px-3 py-1.5">
        <MailboxNav />
        <AccountsSection />
        <LabelsSection />
      </div>
      <SidebarFooter />
      <ResizeHandle
        pane="sidebar"
        label="Resize the sidebar"
        width={width}
        onResize={useUi.getState().setPaneWidth}
        className="*:my-[30px]"
      />
    </aside>
  )
}

function SidebarTopBar() {
  // On a Mac the button stands level with the window's own.
  const isMac = currentOs() === 'mac'
  // The title's span stays even when it is empty on a Mac: with justify-between, a button without
  // a sibling would move to the left edge.
  return (
    <div
      className={`drag-region flex h-[62px] shrink-0 items-center justify-between pr-3 pl-5 ${isMac ? 'pt-3.5' : ''}`}
    >
      <span className="font-semibold text-[15px]">{isMac ? '' : APP_NAME}</span>
      <IconButton
        label={`Hide sidebar (${comboLabel(['Meta', '/'])})`}
        data-place="sidebar-toggle"
        className="text-muted"
        onClick={() => useUi.getState().toggleSidebar()}
      >
        <PanelLeftClose size={19} strokeWidth={1.8} />
      </IconButton>
    </div>
  )
}

/**
 * The footer is a size container, so the theme toggle's limit of 210px is measured on the footer's
 * inner width and not on the window. With 16px each for its margins and its padding, the toggle
 * disappears once the sidebar is narrower than about 242px.
 */
function SidebarFooter() {
  const accounts = useApp(({ accounts }) => accounts)
  // In the web demo the words "Demo mode" take the place of the user's address.
  const demo = useApp(({ platform }) => platform === 'web-demo')
  const user = currentUser(accounts)
  return (
    <footer className="@container m-2 flex shrink-0 items-center gap-2.5 rounded-2xl bg-fill p-2">
      <Avatar address={user} size={34} />
      <div className="min-w-0 flex-1 leading-tight">
        <p className="truncate font-medium">{user.name}</p>
        <p className="truncate text-muted text-xs">{demo ? 'Demo mode' : user.email}</p>
      </div>
      <ThemeToggle className="@max-[210px]:hidden" />
      <SettingsButton />
    </footer>
  )
}
