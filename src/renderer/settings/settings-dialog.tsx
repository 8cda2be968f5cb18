import {
  Bell,
  Bot,
  CircleDollarSign,
  CircleUser,
  Command,
  Globe,
  Info,
  type LucideIcon,
  Mail,
  PenLine,
  ShieldCheck,
  SlidersHorizontal,
  Tags
} from 'lucide-react'
import { type ComponentType, Suspense, useDeferredValue } from 'react'
import { DialogDescription, DialogRoot, DialogSheet, DialogTitle } from '../kit/dialog.tsx'
import { fetchedInIdle } from '../kit/fetched-in-idle.tsx'
import { SettingsPage } from '../kit/settings-widgets.tsx'
import { FOCUS_RING } from '../kit/styles.ts'
import type { SettingsTab } from '../state/settings-tab.ts'
import { useUi } from '../state/ui.ts'
import { useUpdateReady } from '../state/updates.ts'

const SETTINGS_PAGE_TITLES: Readonly<Record<SettingsTab, string>> = {
  accounts: 'Account',
  subscription: 'Subscription',
  notifications: 'Notification',
  inbox: 'Inbox',
  composing: 'Composing',
  safety: 'Safety',
  labels: 'Smart Labels',
  agents: 'MCP',
  language: 'Language',
  shortcuts: 'Shortcuts',
  advanced: 'Advanced',
  about: 'About'
}

interface SettingsGroup {
  readonly title: string
  readonly showsTitle: boolean
  readonly tabs: readonly SettingsTab[]
}

const SETTINGS_GROUPS: readonly SettingsGroup[] = [
  { title: 'Account', showsTitle: false, tabs: ['accounts', 'subscription', 'notifications'] },
  { title: 'Email', showsTitle: true, tabs: ['inbox', 'composing', 'safety'] },
  { title: 'AI', showsTitle: true, tabs: ['labels', 'agents'] },
  { title: 'Other', showsTitle: true, tabs: ['language', 'shortcuts', 'advanced', 'about'] }
]

const ICONS: Readonly<Record<SettingsTab, LucideIcon>> = {
  accounts: CircleUser,
  subscription: CircleDollarSign,
  notifications: Bell,
  inbox: Mail,
  composing: PenLine,
  safety: ShieldCheck,
  labels: Tags,
  agents: Bot,
  language: Globe,
  shortcuts: Command,
  advanced: SlidersHorizontal,
  about: Info
}

const general = () => import('./general-pages.tsx')

const PAGES: Readonly<Record<SettingsTab, ComponentType>> = {
  accounts: fetchedInIdle(async () => (await import('../accounts/accounts-settings.tsx')).AccountsSettingsTab),
  subscription: fetchedInIdle(async () => (await import('../ai-account/settings/ai-settings-tab.tsx')).AiSettingsTab),
  notifications: fetchedInIdle(async () => (await general()).NotificationSettings),
  inbox: fetchedInIdle(async () => (await general()).InboxSettings),
  composing: fetchedInIdle(async () => (await import('./signatures-page.tsx')).SignatureSettingsTab),
  safety: fetchedInIdle(async () => (await general()).SafetySettings),
  labels: fetchedInIdle(async () => (await import('./labels/labels-page.tsx')).LabelsSettingsTab),
  language: fetchedInIdle(async () => (await general()).LanguageSettings),
  agents: fetchedInIdle(async () => (await import('../agents/agents-settings.tsx')).AgentsSettingsTab),
  shortcuts: fetchedInIdle(async () => (await import('./shortcuts-page.tsx')).KeyboardSettingsTab),
  advanced: fetchedInIdle(async () => (await import('../accounts/advanced-settings.tsx')).AdvancedSettingsTab),
  about: fetchedInIdle(async () => (await import('./about-page.tsx')).AboutSettingsTab)
}

export function SettingsDialog() {
  const { open, tab } = useUi(({ settings }) => settings)
  const { openSettings, closeSettings } = useUi.getState()
  return (
    <DialogRoot open={open} onOpenChange={(opened) => opened || closeSettings()}>
      <DialogSheet className="h-[min(85vh,820px)] w-[min(1110px,max(80vw,min(780px,100vw-16px)))] flex-row">
        <DialogTitle className="sr-only">Settings</DialogTitle>
        <DialogDescription className="sr-only">
          Your accounts, mail, Pelliwick AI and app preferences.
        </DialogDescription>
        <SettingsNav current={tab} onPick={(picked) => openSettings(picked)} />
        <div className="min-w-0 flex-1">
          <CurrentPage tab={tab} />
        </div>
      </DialogSheet>
    </DialogRoot>
  )
}

/** The page before stays until this one is loaded: an empty place, once shown, is held for a third of a second. */
function CurrentPage({ tab }: { readonly tab: SettingsTab }) {
  const shown = useDeferredValue(tab)
  const Page = PAGES[shown]
  const title = SETTINGS_PAGE_TITLES[shown]
  return (
    <Suspense fallback={<SettingsPage title={title}>{null}</SettingsPage>}>
      {/* The key builds each page afresh. */}
      <SettingsPage key={shown} title={title}>
        <Page />
      </SettingsPage>
    </Suspense>
  )
}

interface SettingsNavProps {
  readonly current: SettingsTab
  readonly onPick: (tab: SettingsTab) => void
}

function SettingsNav({ current, onPick }: SettingsNavProps) {
  const updateReady = useUpdateReady()
  return (
    <nav
      aria-label="Settings"
      className="flex w-[216px] shrink-0 flex-col gap-4 overflow-y-auto border-line border-r-[0.5px] bg-fill px-3 py-6 short:gap-3 short:py-5"
    >
      {SETTINGS_GROUPS.map(({ title, showsTitle, tabs }) => (
        <fieldset key={title} aria-label={title} className="flex flex-col gap-0.5">
          {showsTitle && <legend className="px-2.5 pb-1 font-semibold text-muted text-xs">{title}</legend>}
          {tabs.map((tab) => (
            <NavItem
              key={tab}
              tab={tab}
              active={tab === current}
              badge={tab === 'about' && updateReady}
              onClick={() => onPick(tab)}
            />
          ))}
        </fieldset>
      ))}
    </nav>
  )
}

interface NavItemProps {
  readonly tab: SettingsTab
  readonly active: boolean
  readonly badge: boolean
  readonly onClick: () => void
}

function NavItem({ tab, active, badge, onClick }: NavItemProps) {
  const Icon = ICONS[tab]
  return (
    <button
      type="button"
      aria-current={active ? 'page' : undefined}
      // biome-ignore lint/a11y/noAutofocus: the dialog opens at its current page, not at the first one.
      autoFocus={active}
      onClick={onClick}
      className={`flex h-9 short:h-8 items-center gap-2.5 rounded-xl px-2.5 text-left transition-colors ${FOCUS_RING} ${active ? 'bg-fill-strong font-medium' : 'hover:bg-fill'}`}
    >
      <Icon
        aria-hidden
        size={18}
        strokeWidth={1.8}
        className={`shrink-0 ${active ? 'text-accent-ink' : 'text-muted'}`}
      />
      <span className="min-w-0 flex-1 truncate">{SETTINGS_PAGE_TITLES[tab]}</span>
      {badge && <span aria-hidden className="size-2 rounded-full bg-accent" />}
    </button>
  )
}
