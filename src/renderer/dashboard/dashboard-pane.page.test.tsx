/*
 * Runs the whole dashboard in a real browser page against the local database and the live stores.
 * The setup puts three messages, one label and one account in place, and the tests then change
 * data and read the result off the buttons' accessible names. They cover live updates, races
 * between reading and changing mail, click targets, the state without a mailbox and failing reads.
 * One test drives `MailFollower` directly, because its timing can't be steered through the pane.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import '../kit/theme.css'
import type { Insight, SmartLabel } from '../../shared/insight.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { CalendarInvite } from '../../shared/mail-message.ts'
import { ErrorBoundary } from '../kit/error-boundary.tsx'
import { orderFolders } from '../mailbox/folder-order.ts'
import { useFolders } from '../mailbox/folders.ts'
import { inboxRows } from '../mailbox/view-rows.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { LiveRows, withoutConversations } from '../store/live-rows.ts'
import { putMessages } from '../store/messages.ts'
import { saveInsight } from '../store/save-insight.ts'
import type { SyncState } from '../store/sync-state.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { until } from '../testing/until.ts'
import { DashboardPane } from './dashboard-pane.tsx'
import { MailFollower } from './figures/mail-follower.ts'
import type { CountedMail } from './figures/merged-mail.ts'

const ACCOUNT = { id: 'account', email: 'me@example.org', displayName: 'Mara Lind', provider: 'imap' } as MailAccount
/**
 * One hour ahead, so that the invitation is still to come while the tests run.
 */
const soon = Date.now() + 3_600_000
const calendar = {
  ...{ title: 'Lamp test', start: soon, end: soon },
  ...{ method: 'REQUEST', status: 'needs-action' }
} as CalendarInvite
/**
 * One message is from now and two are from a second after the epoch, so the 7-day range holds just
 * the first. `filed` lies in a folder whose name alone gives it no role.
 */
const recent = makeMessage({ uid: 1, date: Date.now(), calendar, labels: ['trips'] })
const old = makeMessage({ uid: 2, date: 1000, category: 'updates' })
const filed = makeMessage({ uid: 3, date: 1000, folder: 'Ausgang' })

const button = (name: string | RegExp) => page.getByRole('button', { name })
const shows = (name: string | RegExp) => expect.element(button(name)).toBeVisible()

let root: Root
// The database is emptied before it is filled, and the stores are set before a test renders. The
// folder list is ready but empty, so `filed` counts as received at first.
beforeEach(async () => {
  await clearDatabase()
  await putMessages(db, [recent, old, filed])
  await db.labels.put({ id: 'trips', name: 'Trips', color: 'teal' } as SmartLabel)
  useApp.setState({ ready: true, accounts: [ACCOUNT] })
  useFolders.getState().setList('account', { status: 'ready', folders: [] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
// Unmounting comes first, so that resetting the UI store doesn't render the old pane again. The
// app store isn't reset here, as the setup overwrites the fields it needs.
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  useUi.setState(useUi.getInitialState())
  vi.restoreAllMocks()
})

test('the figures follow mail, summaries, folder roles and the range, and nothing is read twice', async () => {
  root.render(<DashboardPane fill />)
  await shows(/^3 Emails received/)
  // Set up after the first figures are shown, so the reads needed for those don't count. From here
  // on the changes have to reach the figures without these reads, which the last line checks.
  const reads = [vi.spyOn(db.messages, 'where'), vi.spyOn(db.messages, 'toArray'), vi.spyOn(db.insights, 'where')]

  // One summary for three received messages gives the 33% in the badge.
  const insight = { mailId: recent.id, summary: ['Lamps.'], links: [], labels: [], source: 'claude' }
  await saveInsight(db, { ...insight, category: 'important' } as unknown as Insight)
  await shows(/^1 AI summarized 33%/)

  // Once the folder has the sent role, `filed` moves from received to sent: 3 received become 2,
  // and 1 sent appears.
  const folders = orderFolders([{ path: 'Ausgang', name: 'Ausgang', delimiter: '/', specialUse: 'sent' }])
  useFolders.getState().setList('account', { status: 'ready', folders })
  await shows(/^2 Emails received 1 sent/)

  // `old` falls out of the range and 1 received is left. The check for `aria-busy` right after the
  // click makes sure that changing the range doesn't bring back the placeholder.
  await button('7 days').click()
  expect(document.querySelector('[aria-busy]')).toBeNull()
  await shows(/^1 Emails received/)
  await expect
    .element(page.getByRole('img', { name: 'Daily mail activity over last 7 days, 1 received' }))
    .toBeVisible()
  await expect
    .element(page.getByRole('list', { name: 'Mail activity by day' }).getByRole('listitem').last())
    .toHaveTextContent('1 received, 1 AI summarized, 0 sent')

  // The one message left is the sent one, so nothing is received or unread. "Caught up" must still
  // wait until a sync time is stored.
  await db.messages.bulkDelete([recent.id, old.id])
  // That is said only of a mailbox that has been synced.
  await shows(/^0 Emails received/)
  expect(document.body.textContent).not.toMatch(/caught up/i)
  await db.syncStates.put({ accountId: 'account', folder: 'INBOX', lastSyncAt: Date.now() } as SyncState)
  await expect.element(page.getByText('All caught up')).toBeVisible()
  for (const read of reads) expect(read).not.toHaveBeenCalled()
})

// The subscription keeps the inbox rows complete and live. Message 4 is stored right before the
// follower starts, and two others are deleted right after, while it may still be reading. The
// result must hold 1 and 4: neither the late arrival missed nor the deleted ones kept.
test('what changes just before or while the mail is read is counted as it is now', async () => {
  const close = inboxRows.subscribe(() => {})
  await until(() => inboxRows.getSnapshot()?.complete)
  let mail: CountedMail | undefined
  await db.messages.put(makeMessage({ uid: 4 }))
  const follower = new MailFollower({ onMail: (counted) => (mail = counted), onFailure: console.error })
  await db.messages.bulkDelete([old.id, filed.id])
  await expect
    .poll(() => mail?.received.map(({ primary }) => primary.id).sort())
    .toEqual([recent.id, makeMessage({ uid: 4 }).id])
  follower.stop()
  close()
})

// `withoutConversations` holds the two messages back from the list while the promise is pending.
// The pane is rendered in that time, and after the rejection the count must be back at 3.
test('mail that the list has let go of for a move that then fails is counted', async () => {
  onTestFinished(inboxRows.subscribe(() => {}))
  await until(() => inboxRows.getSnapshot()?.complete)
  const move = Promise.withResolvers<void>()
  const moving = withoutConversations([recent, old], () => move.promise)
  root.render(<DashboardPane fill />)
  await shows(/Emails received/)
  move.reject(new Error('The disk is full.'))
  await expect(moving).rejects.toThrow()
  await shows(/^3 Emails received/)
})

test('each card leads to its place', async () => {
  root.render(<DashboardPane fill />)
  const inbox = (tab: string) => ({ view: { kind: 'inbox' }, tab })
  const places: readonly (readonly [RegExp, object])[] = [
    [/^Open Inbox/, inbox('social')],
    [/^1 Mailbox managed/, inbox('all')],
    [/^1 unread Primary conversation/, inbox('unread')],
    [/^Updates 1 1 unread/, inbox('updates')],
    [/^Noise filtered/, inbox('social')],
    [/^0 AI replies/, { view: { kind: 'replies' } }],
    [/^0 AI schedules/, { view: { kind: 'todo' } }],
    [/^Lamp test .+ RSVP needed/, { view: { kind: 'dashboard' }, selectedMailId: recent.id }],
    [/^Trips 1/, { view: { kind: 'label', labelId: 'trips' } }],
    [/^me@example.org/, { view: { kind: 'account', accountId: 'account' } }],
    [/^Smart-labeled mail/, { settings: { open: true, tab: 'labels' } }],
    [/^Add mailbox/, { addAccountOpen: true }],
    [/^AI assistant chats/, { assistantOpen: true }]
  ]
  // Each round starts on the dashboard with the tab at "social". A card that keeps the tab
  // therefore ends on "social", and one that picks its own must replace it. The card's pattern is
  // passed as the message, so a failure tells which one broke.
  for (const [name, place] of places) {
    useUi.setState({ ...useUi.getInitialState(), view: { kind: 'dashboard' }, tab: 'social' })
    await button(name).click()
    expect(useUi.getState(), String(name)).toMatchObject(place)
  }
})

test('without a mailbox it asks for one', async () => {
  useApp.setState({ accounts: [] })
  root.render(<DashboardPane fill />)
  await shows('Connect a mailbox')
  await expect.element(page.getByRole('region', { name: 'Needs attention' })).not.toBeInTheDocument()
  await button(/^0 Mailboxes managed/).click()
  expect(useUi.getState().settings).toEqual({ open: true, tab: 'accounts' })
})

// Each case breaks a different read that the dashboard depends on. The spies are made inside the
// test, through a function, so that `restoreAllMocks` from the test before can't undo them.
test.for([
  ['to-dos', () => vi.spyOn(db.todos, 'toArray')],
  ['folders', () => vi.spyOn(db.messages, 'where')],
  ['rows of the inbox alone', () => vi.spyOn(LiveRows.prototype as unknown as { places(): unknown }, 'places')]
] as const)('%s that can’t be read are a failure, not an endless wait', async ([, read]) => {
  // Waits until the rows kept from an earlier test are dropped; otherwise they could be served
  // again without the read that is meant to fail.
  await until(() => inboxRows.getSnapshot() === undefined)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  read().mockImplementation(() => {
    throw new Error('The disk is gone.')
  })
  // The failure has to surface during rendering, since an error boundary doesn't catch a rejected
  // promise by itself.
  root.render(
    <ErrorBoundary fallback={() => <p>Failed</p>}>
      <DashboardPane fill />
    </ErrorBoundary>
  )
  await expect.element(page.getByText('Failed')).toBeVisible()
})
