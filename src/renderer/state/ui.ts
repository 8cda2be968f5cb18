import { create } from 'zustand'
import type { RealProvider } from '../../shared/providers.ts'
import { clampPaneWidth, DEFAULT_PANE_WIDTHS, type Pane, type PaneWidths } from '../kit/pane-widths.ts'
import { DEFAULT_FILTER, type ListTab, type MailFilter, withKnownAccounts } from './mail-filter.ts'
import { isOnboardingDismissed, setOnboardingDismissed } from './onboarding.ts'
import {
  type CheckedSelection,
  extendRange,
  keepListed,
  listed,
  NO_SELECTION,
  selectAll,
  selectRange,
  toggleId
} from './selection.ts'
import type { SettingsTab } from './settings-tab.ts'
import { TOAST_TTL_MS, type Toast, withToast } from './toasts.ts'
import type { View } from './view.ts'

export interface SubscriptionPrompt {
  readonly reason: 'welcome' | 'quota'
  readonly feature?: string
  readonly detail?: string
}

interface UiState {
  readonly view: View
  readonly tab: ListTab
  readonly filter: MailFilter
  /** The mail open in the reader. */
  readonly selectedMailId: string | null
  /** The same, or null once the list has gone on by itself to another message of the open conversation. */
  readonly chosenMailId: string | null
  /** The mail opened last; stepping goes on from it after the reader has closed. */
  readonly cursorMailId: string | null
  /** Where that mail would stand in the list, once it has left it: a mail that is read leaves Unread. */
  readonly cursorGap: number | null
  /** The rows of the list in their order, as the list shows them. */
  readonly visibleIds: readonly string[]
  readonly checked: CheckedSelection
  readonly search: string
  readonly sidebarCollapsed: boolean
  /** Where the window is too narrow for all panes the sidebar gives way, unless it was asked for: then the list does. */
  readonly sidebarPlace: 'free' | 'gives-way' | 'asked-for'
  readonly expandedNav: readonly string[]
  readonly readerExpanded: boolean
  /** The assistant's panel stands in the reader's place. */
  readonly assistantOpen: boolean
  readonly paneWidths: PaneWidths
  readonly settings: { readonly open: boolean; readonly tab: SettingsTab; readonly accountId?: string }
  readonly addAccountOpen: boolean
  readonly addAccountProvider: RealProvider | null
  readonly aiSignIn: { readonly then?: () => void } | null
  readonly mailboxPrompt: { readonly accountId: string; readonly email: string } | null
  readonly subscriptionPrompt: SubscriptionPrompt | null
  readonly onboardingDismissed: boolean
  readonly toasts: readonly Toast[]
}

interface UiActions {
  setView(view: View): void
  setTab(tab: ListTab): void
  setFilter(filter: MailFilter): void
  pruneFilterAccounts(accountIds: readonly string[]): void
  selectMail(id: string | null): void
  /** Opens a mail unless it is open: the reader stays where it is being read. */
  keepOpen(id: string): void
  setVisibleIds(ids: readonly string[]): void
  /** Opens the next row, or the one before. */
  selectAdjacent(direction: 1 | -1, fromId?: string): void
  clickMail(id: string, keys: { readonly shift: boolean; readonly toggle: boolean }): void
  toggleChecked(id: string): void
  extendChecked(direction: 1 | -1): void
  checkAll(): void
  clearChecked(): void
  setSearch(search: string): void
  toggleSidebar(): void
  toggleNavExpanded(key: string): void
  expandNav(key: string): void
  toggleReaderExpanded(): void
  setAssistantOpen(open: boolean): void
  setPaneWidth(pane: Pane, width: number): void
  openSettings(tab?: SettingsTab, accountId?: string): void
  closeSettings(): void
  closeAccountSettings(accountId: string): void
  setAddAccountOpen(open: boolean, provider?: RealProvider): void
  openAiSignIn(then?: () => void): void
  closeAiSignIn(): void
  offerMailboxSignIn(mailbox: { readonly accountId: string; readonly email: string }): void
  closeMailboxPrompt(): void
  openSubscriptionPrompt(prompt: SubscriptionPrompt): void
  closeSubscriptionPrompt(): void
  dismissOnboarding(): void
  pushToast(toast: Pick<Toast, 'message' | 'action' | 'stays'> & { readonly tone?: Toast['tone'] }): string
  /** Tells of work for as long as it takes. */
  toastDuring<Result>(message: string, work: () => Promise<Result>): Promise<Result>
  dismissToast(id: string): void
}

const FRESH_LIST = { selectedMailId: null, cursorMailId: null, cursorGap: null, checked: NO_SELECTION } as const

let toastCount = 0

/** Everything about the window that isn't stored: what it shows, what is open, checked and typed. */
export const useUi = create<UiState & UiActions>()((set, get) => ({
  view: { kind: 'inbox' },
  tab: 'all',
  filter: DEFAULT_FILTER,
  ...FRESH_LIST,
  chosenMailId: null,
  visibleIds: [],
  search: '',
  sidebarCollapsed: true,
  sidebarPlace: 'free',
  expandedNav: [],
  readerExpanded: false,
  assistantOpen: false,
  paneWidths: DEFAULT_PANE_WIDTHS,
  settings: { open: false, tab: 'accounts' },
  addAccountOpen: false,
  addAccountProvider: null,
  aiSignIn: null,
  mailboxPrompt: null,
  subscriptionPrompt: null,
  onboardingDismissed: isOnboardingDismissed(),
  toasts: [],

  setView: (view) =>
    set(({ sidebarPlace }) => ({
      ...{ view, ...FRESH_LIST, visibleIds: [], search: '', readerExpanded: false },
      // Beside a draft or the assistant, the list that was chosen there takes its place back.
      sidebarPlace: sidebarPlace === 'free' ? 'free' : 'gives-way'
    })),
  setTab: (tab) => set({ tab, ...FRESH_LIST }),
  setFilter: (filter) => set({ filter, ...FRESH_LIST }),
  pruneFilterAccounts: (accountIds) => set(({ filter }) => ({ filter: withKnownAccounts(filter, accountIds) })),

  selectMail: (id) =>
    set(
      id === null
        ? { selectedMailId: null, readerExpanded: false }
        : { selectedMailId: id, chosenMailId: id, cursorMailId: id, cursorGap: null }
    ),
  keepOpen(id) {
    const { selectedMailId, selectMail } = get()
    if (selectedMailId !== id) selectMail(id)
  },
  setVisibleIds: (ids) =>
    set((state) => ({ visibleIds: ids, checked: keepListed(state.checked, ids), cursorGap: gapIn(ids, state) })),
  selectAdjacent: (direction, fromId) => get().selectMail(adjacentMail(get(), direction, fromId)),
  clickMail(id, { shift, toggle }) {
    const { checked, visibleIds, selectedMailId, selectMail } = get()
    if (shift) set({ checked: selectRange(checked, visibleIds, id, selectedMailId) })
    else if (toggle || checked.ids.size > 0) set({ checked: toggleId(checked, id) })
    else selectMail(id)
  },
  toggleChecked: (id) =>
    set(({ checked, visibleIds }) => (visibleIds.includes(id) ? { checked: toggleId(checked, id) } : {})),
  extendChecked: (direction) =>
    set(({ checked, visibleIds, selectedMailId }) => ({
      checked: extendRange(checked, visibleIds, direction, selectedMailId)
    })),
  checkAll: () => set(({ visibleIds }) => ({ checked: selectAll(visibleIds) })),
  clearChecked: () => set({ checked: NO_SELECTION }),
  setSearch: (search) => set({ search }),

  toggleSidebar: () =>
    set(({ sidebarCollapsed, sidebarPlace, readerExpanded }) =>
      !sidebarCollapsed && !readerExpanded && sidebarPlace !== 'gives-way'
        ? { sidebarCollapsed: true }
        : {
            sidebarCollapsed: false,
            sidebarPlace: sidebarPlace === 'free' ? 'free' : 'asked-for',
            readerExpanded: false
          }
    ),
  toggleNavExpanded: (key) =>
    set(({ expandedNav }) => ({
      expandedNav: expandedNav.includes(key) ? expandedNav.filter((each) => each !== key) : [...expandedNav, key]
    })),
  expandNav: (key) =>
    set(({ expandedNav }) => (expandedNav.includes(key) ? {} : { expandedNav: [...expandedNav, key] })),
  toggleReaderExpanded: () => set(({ readerExpanded }) => ({ readerExpanded: !readerExpanded })),
  setAssistantOpen: (assistantOpen) => set({ assistantOpen }),
  setPaneWidth: (pane, width) =>
    set(({ paneWidths }) => {
      const clamped = clampPaneWidth(pane, width)
      return clamped === paneWidths[pane] ? {} : { paneWidths: { ...paneWidths, [pane]: clamped } }
    }),

  openSettings: (tab, accountId) =>
    set(({ settings }) => ({
      settings: { open: true, tab: tab ?? settings.tab, ...(accountId !== undefined && { accountId }) },
      aiSignIn: null,
      subscriptionPrompt: null
    })),
  closeSettings: () => set(({ settings }) => ({ settings: { open: false, tab: settings.tab } })),
  closeAccountSettings: (accountId) =>
    set(({ settings: { accountId: shown, ...settings } }) => (shown === accountId ? { settings } : {})),
  setAddAccountOpen: (open, provider) =>
    set({ addAccountOpen: open, addAccountProvider: open ? (provider ?? null) : null }),

  openAiSignIn: (then) => set({ aiSignIn: then ? { then } : {} }),
  closeAiSignIn: () => set({ aiSignIn: null }),
  offerMailboxSignIn: ({ accountId, email }) => set({ mailboxPrompt: { accountId, email } }),
  closeMailboxPrompt: () => set({ mailboxPrompt: null }),
  openSubscriptionPrompt: (subscriptionPrompt) => set({ subscriptionPrompt }),
  closeSubscriptionPrompt: () => set({ subscriptionPrompt: null }),
  dismissOnboarding() {
    setOnboardingDismissed()
    set({ onboardingDismissed: true })
  },

  pushToast({ tone = 'default', ...toast }) {
    const id = showToast({ ...toast, tone })
    if (!toast.stays) setTimeout(() => get().dismissToast(id), TOAST_TTL_MS)
    return id
  },
  toastDuring(message, work) {
    const id = showToast({ message, tone: 'default' })
    return work().finally(() => get().dismissToast(id))
  },
  dismissToast: (id) =>
    set(({ toasts }) =>
      toasts.some((toast) => toast.id === id) ? { toasts: toasts.filter((toast) => toast.id !== id) } : {}
    )
}))

function showToast(toast: Omit<Toast, 'id'>): string {
  toastCount++
  const id = `toast-${toastCount}`
  useUi.setState(({ toasts }) => ({ toasts: withToast(toasts, { ...toast, id }) }))
  return id
}

/** Before the first row that stood below the cursor and stays. What a search found is gone through from its top. */
function gapIn(ids: readonly string[], { visibleIds, cursorMailId, cursorGap, search }: UiState): number | null {
  if (cursorMailId === null || search !== '' || ids.includes(cursorMailId)) return null
  const before = cursorGap ?? visibleIds.indexOf(cursorMailId)
  if (before === -1) return null
  const below = new Set(visibleIds.slice(before))
  const gap = ids.findIndex((id) => below.has(id))
  return gap === -1 ? ids.length : gap
}

/** The row to open after a step. At either end it goes the other way, so that a removed mail has a successor. */
function adjacentMail(
  { visibleIds, selectedMailId, cursorMailId, cursorGap }: UiState,
  direction: 1 | -1,
  fromId: string | undefined
): string | null {
  const current = fromId ?? selectedMailId
  if (current === null && listed(visibleIds, cursorMailId)) {
    return visibleIds[visibleIds.indexOf(cursorMailId) + direction] ?? cursorMailId
  }
  if (cursorGap !== null && (current ?? cursorMailId) === cursorMailId) {
    const [above, below] = [visibleIds[cursorGap - 1], visibleIds[cursorGap]]
    return (direction === 1 ? (below ?? above) : (above ?? below)) ?? null
  }
  if (!listed(visibleIds, current)) return visibleIds[0] ?? null
  const position = visibleIds.indexOf(current)
  return visibleIds[position + direction] ?? visibleIds[position - direction] ?? null
}
