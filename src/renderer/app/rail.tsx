import { LayoutDashboard, PanelLeftOpen } from 'lucide-react'
import { openComposer } from '../composer/open-composer.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { ComposeIcon } from '../kit/icons.tsx'
import { RAIL_WIDTH } from '../kit/pane-widths.ts'
import { comboLabel } from '../state/key-labels.ts'
import { useUi } from '../state/ui.ts'
import { RepliesButton } from './sidebar/replies-button.tsx'
import { SettingsButton } from './sidebar/settings-button.tsx'
import { ThemeToggle } from './sidebar/theme-toggle.tsx'

/** The narrow column in place of a hidden sidebar. On a Mac the window's buttons lie over its top. */
export function SidebarRail() {
  const onDashboard = useUi(({ view }) => view.kind === 'dashboard')
  const { toggleSidebar, setView } = useUi.getState()
  return (
    <aside
      aria-label="Sidebar"
      style={{ width: RAIL_WIDTH }}
      // So low is only a much enlarged window, where the Mac's buttons are small beside ours.
      className="drag-region flex shrink-0 flex-col items-center gap-3 pt-[68px] pb-3 [@media(height<400px)]:pt-6"
    >
      <IconButton
        label={`Show sidebar (${comboLabel(['Meta', '/'])})`}
        data-place="sidebar-toggle"
        size="lg"
        glass
        onClick={() => toggleSidebar()}
      >
        <PanelLeftOpen size={19} strokeWidth={1.8} />
      </IconButton>
      <IconButton label="Compose (C)" size="lg" glass active onClick={() => void openComposer('new')}>
        <ComposeIcon size={20} />
      </IconButton>
      <IconButton
        label={onDashboard ? 'Back to Inbox' : 'Dashboard'}
        size="lg"
        glass
        active={onDashboard}
        onClick={() => setView({ kind: onDashboard ? 'inbox' : 'dashboard' })}
      >
        <LayoutDashboard size={19} strokeWidth={1.8} />
      </IconButton>
      <RepliesButton />
      <div className="mt-auto flex flex-col gap-2">
        <ThemeToggle glass />
        <SettingsButton glass />
      </div>
    </aside>
  )
}
