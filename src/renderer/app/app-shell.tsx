/*
 * Lays out the window: the panes for mail, tasks and the assistant, with the welcome screen,
 * dialogs and toasts beside them. Panes render once useWelcome answers 'over'. They combine the
 * useUi and useCompose stores with the measured width of their frame into a few booleans, which
 * decide what is rendered. Control also runs the other way: effects write sidebarPlace back to the
 * store and, in a narrow window, fold the draft and close the assistant when the view changes.
 */
import { lazy, Suspense, useEffect, useLayoutEffect, useRef } from 'react'
import { AddAccountDialog } from '../accounts/add-account-dialog.tsx'
import { SubscriptionPromptDialog } from '../ai-account/billing/subscription-prompt-dialog.tsx'
import { MailboxSignInPrompt } from '../ai-account/sign-in/mailbox-sign-in-prompt.tsx'
import { AiSignInDialog } from '../ai-account/sign-in/sign-in-dialog.tsx'
import { useWelcome } from '../ai-account/sign-in/welcome.ts'
import { AssistantPanel } from '../assistant/assistant-panel.tsx'
import { TodoPane } from '../calendar/todo-pane.tsx'
import { isFoldedAway, useCompose } from '../composer/compose-store.ts'
import { Composer } from '../composer/composer.tsx'
import { useReaderOpen } from '../composer/use-reader-open.ts'
import { DashboardPane } from '../dashboard/dashboard-pane.tsx'
import { ConfirmDialog } from '../kit/confirm.tsx'
import { ErrorBoundary } from '../kit/error-boundary.tsx'
import { isTyping } from '../kit/is-typing.ts'
import { PANE_LIMITS, RAIL_WIDTH, READER_MIN_WIDTH, READER_PLACE } from '../kit/pane-widths.ts'
import { useIsWide } from '../kit/use-is-wide.ts'
import { MailListPane } from '../mail-list/mail-list-pane.tsx'
import { inboxRows } from '../mailbox/view-rows.ts'
import { MailError } from '../reader/mail-error.tsx'
import { ReaderPane } from '../reader/reader-pane.tsx'
import { ReplyDraftsPane } from '../reply-drafts/pane/reply-drafts-pane.tsx'
import { SettingsDialog } from '../settings/settings-dialog.tsx'
import { useUi } from '../state/ui.ts'
import type { View } from '../state/view.ts'
import { hasAssistant } from './commands/assistant-keys.ts'
import { useShortcuts } from './commands/use-shortcuts.ts'
import { DemoWindowButtons } from './demo-window-buttons.tsx'
import { heedFirstClicks } from './heed-first-clicks.ts'
import { keepKeyboardPlace } from './keep-keyboard-place.ts'
import { keepUndoInField } from './keep-undo-in-field.ts'
import { SidebarRail } from './rail.tsx'
import { Sidebar } from './sidebar/sidebar.tsx'
import { Toasts } from './toasts.tsx'

/**
 * The module loads when the welcome screen first renders, and its named export is rewrapped
 * because lazy expects a default one. Suspense has no fallback here, so nothing stands in its
 * place until then.
 */
const WelcomeOnboarding = lazy(async () => ({
  default: (await import('../ai-account/sign-in/welcome-onboarding.tsx')).WelcomeOnboarding
}))

/** The whole window below the root. */
export function AppShell() {
  useShortcuts()
  useEffect(keepKeyboardPlace, [])
  useEffect(heedFirstClicks, [])
  useEffect(keepUndoInField, [])
  const welcome = useWelcome()
  return (
    <>
      {welcome === 'over' && <Panes />}
      <Suspense>{welcome === 'shown' && <WelcomeOnboarding />}</Suspense>
      <DemoWindowButtons />
      <Toasts />
      <SettingsDialog />
      <AddAccountDialog />
      <AiSignInDialog />
      <MailboxSignInPrompt />
      <SubscriptionPromptDialog />
      <ConfirmDialog />
    </>
  )
}

function Panes() {
  const collapsed = useUi(({ sidebarCollapsed }) => sidebarCollapsed)
  const readerExpanded = useUi(({ readerExpanded }) => readerExpanded)
  const hasMail = useUi(({ selectedMailId }) => selectedMailId !== null)
  const folded = useCompose(isFoldedAway)
  // On a view without an assistant this is false even while the store's flag is true, so the
  // widths below reserve no room for a panel that can't show.
  const assistantOpen = useUi(({ assistantOpen, view }) => assistantOpen && hasAssistant(view))
  // Whatever is shown meanwhile, list and dashboard find the inbox in memory.
  useEffect(() => inboxRows.subscribe(() => {}), [])
  const frame = useRef<HTMLDivElement>(null)
  // The smallest window has room for all panes, until its text is enlarged. Then the sidebar gives way, and the list last.
  const fitsSidebar = useIsWide(frame, PANE_LIMITS.sidebar.min + PANE_LIMITS.list.min + READER_MIN_WIDTH)
  // The list is measured against the rail, not the sidebar, because the sidebar has already given
  // way by the time the list's turn comes.
  const fitsList = useIsWide(frame, RAIL_WIDTH + PANE_LIMITS.list.min + READER_MIN_WIDTH)
  // A draft that is folded away then leaves the room to the list, and keeps only its bar below.
  const onlyBar = folded && !hasMail && !assistantOpen && !fitsList
  // onlyBar already demands a closed assistant, so with it hasRightPane is false too, and the list
  // is rendered to fill the room.
  const readerOpen = useReaderOpen() && !onlyBar
  const hasRightPane = readerOpen || assistantOpen
  const isTight = hasRightPane && !fitsSidebar
  // Runs before paint, so no frame shows the sidebar in a stale place. Each flip of isTight
  // overwrites 'asked-for', so a sidebar asked for in a tight window holds only until the
  // tightness changes.
  useLayoutEffect(() => useUi.setState({ sidebarPlace: isTight ? 'gives-way' : 'free' }), [isTight])
  const askedFor = useUi(({ sidebarPlace }) => sidebarPlace === 'asked-for')
  // What was chosen shows, too, where a draft or the assistant had taken all the room.
  useEffect(() => (fitsList ? undefined : useUi.subscribe(makeRoomForView)), [fitsList])
  const showsRail = collapsed || (hasRightPane && readerExpanded) || (isTight && !askedFor)
  // Take a reader open where fitsSidebar is false and fitsList true, with nothing collapsed or
  // expanded. On 'gives-way' showsRail is true, so rail, list and reader show. On 'asked-for'
  // showsRail turns false and this turns true, so the full sidebar takes the list's room beside
  // the reader.
  const expanded = hasRightPane && (readerExpanded || !fitsList || (isTight && !showsRail))
  return (
    <div ref={frame} className="flex h-full">
      {showsRail ? <SidebarRail /> : <Sidebar />}
      <main className={onlyBar ? 'flex min-w-0 flex-1 flex-col gap-2 [&>:first-child]:min-h-0' : 'contents'}>
        {!expanded && <MiddlePane fill={!hasRightPane} />}
        {assistantOpen ? <AssistantPanel /> : readerOpen && <SafeReader />}
        {onlyBar && <Composer />}
      </main>
    </div>
  )
}

/**
 * Called on every change of the store, hence the comparison of views first. Closing the assistant
 * below changes the store and calls this again, but the view is then the same in both states and
 * it returns at once.
 */
function makeRoomForView({ view }: ReturnType<typeof useUi.getState>, previous: { readonly view: View }): void {
  // Whoever goes on writing hasn't chosen it: the folder shown before is gone from its server.
  if (view === previous.view || isTyping()) return
  useCompose.getState().setLayout('minimized')
  useUi.getState().setAssistantOpen(false)
}

function MiddlePane({ fill }: { readonly fill: boolean }) {
  const kind = useUi(({ view }) => view.kind)
  if (kind === 'dashboard') return <DashboardPane fill={fill} />
  if (kind === 'replies') return <ReplyDraftsPane />
  // Each kind without a branch above lands in the mail list, and so would a newly added one.
  return kind === 'todo' ? <TodoPane fill={fill} /> : <MailListPane fill={fill} />
}

/** A mail that can't be shown leaves the rest of the window working. */
function SafeReader() {
  const mailId = useUi(({ selectedMailId }) => selectedMailId)
  // ReaderPane isn't rendered while this shows, so the fallback brings its own place among the
  // panes.
  const failed = (retry: () => void) => (
    <div style={READER_PLACE} className="flex-1">
      <MailError onRetry={retry} />
    </div>
  )
  return (
    <ErrorBoundary resetKey={mailId} fallback={failed}>
      <ReaderPane />
    </ErrorBoundary>
  )
}
