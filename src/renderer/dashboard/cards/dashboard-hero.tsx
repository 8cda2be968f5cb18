/*
 * Greets the user and sums the snapshot up in one sentence, with chips for the sync, the AI and
 * the auto replies below. Whether a mailbox is managed decides both the text and the main button:
 * the summary with "Open Inbox", or an invitation to connect one. The figures come from the
 * snapshot, while the running sync and the state of the AI are read from the app store and can
 * change without a new snapshot. `now` comes from the caller, so the greeting and the age of the
 * last sync rest on the same moment.
 */
import { ArrowRight, Plus, Reply, RotateCw, Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import type { AiAccount } from '../../../bridge/ai-account.ts'
import { aiSettingsTab, canUseAi, hasAiAccess } from '../../insights/ai-access.ts'
import { Badge } from '../../kit/badge.tsx'
import { firstName } from '../../kit/people.ts'
import { FOCUS_RING, pillPrimary } from '../../kit/styles.ts'
import { currentUser, useApp } from '../../state/app.ts'
import { useUi } from '../../state/ui.ts'
import type { SnapshotProps } from '../figures/snapshot.ts'
import { formatRelativeSync, greetingForHour, plural, rangeWords } from '../words.ts'
import { CARD } from './card-parts.tsx'
import { addMailbox, showInbox, showReplyDrafts } from './destinations.ts'

const CHIP = 'inline-flex h-7 items-center gap-1.5 whitespace-nowrap rounded-full px-3 font-medium text-xs'
/**
 * Forced colours override the background that gives a chip its shape, so a border draws it there.
 */
const CHIP_BUTTON = `${CHIP} transition-colors forced-colors:border ${FOCUS_RING}`
/**
 * Kept apart from CHIP because AiChip swaps it for the accent colours.
 */
const GREY = 'bg-fill text-ink-secondary'

export function DashboardHero({ snapshot, now }: SnapshotProps & { readonly now: number }) {
  const accounts = useApp(({ accounts }) => accounts)
  // currentUser is asked only once there is an account; until then the greeting goes without a
  // name.
  const name = accounts.length > 0 ? firstName(currentUser(accounts)) : ''
  // Goes by the snapshot, unlike the name above, which goes by the accounts in the app store.
  const connected = snapshot.managedMailboxes > 0
  return (
    <section aria-label="Overview summary" className={`${CARD} morning-light flex flex-col gap-3 @min-[520px]:p-6 p-4`}>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <h2 className="min-w-0 break-words font-bold @min-[520px]:text-[26px] text-xl leading-tight tracking-tight">
          {greetingForHour(new Date(now).getHours(), name)}
        </h2>
        <Badge>{rangeWords(snapshot.range).label}</Badge>
      </div>
      <div className="flex flex-wrap items-center justify-between gap-x-8 gap-y-3">
        <p className="max-w-[680px] flex-[1_1_320px] @min-[520px]:text-[15px] text-ink-secondary leading-relaxed">
          {connected ? (
            <Summary snapshot={snapshot} />
          ) : (
            'Connect your mailboxes to let Pelliwick summarize incoming mail, organize categories and smart labels, extract schedules, and draft replies for you.'
          )}
        </p>
        {connected ? (
          <button type="button" className={pillPrimary} onClick={() => showInbox()}>
            Open Inbox
            <ArrowRight aria-hidden size={16} />
          </button>
        ) : (
          <button type="button" className={pillPrimary} onClick={addMailbox}>
            <Plus aria-hidden size={16} />
            Connect a mailbox
          </button>
        )}
      </div>
      <div className="mt-1 flex flex-wrap gap-2">
        <SyncChip lastSyncedAt={snapshot.lastSyncedAt} now={now} />
        <AiChip />
        <button type="button" className={`${CHIP_BUTTON} ${GREY} hover:bg-fill-strong`} onClick={showReplyDrafts}>
          <Reply aria-hidden size={13} />
          Auto replies: {snapshot.aiRepliesEnabled ? 'On' : 'Off'}
        </button>
      </div>
    </section>
  )
}

function Summary({ snapshot }: SnapshotProps) {
  // The brackets depend on these three. With no smart-labeled mail the first pair is left out.
  // With 2 replies sent and none waiting the sentence ends in "(2 sent, 0 waiting)."; with neither
  // it ends in "ready when needed." JSX drops the line breaks in the markup below, so each
  // explicit space there is needed to keep two words apart.
  const { smartLabeledCount: labeled, aiRepliesSent: sent, aiRepliesWaiting: waiting } = snapshot
  return (
    <>
      Managing <Figure>{plural(snapshot.managedMailboxes, 'mailbox', 'mailboxes')}</Figure> · received{' '}
      <Figure>{plural(snapshot.receivedCount, 'email')}</Figure> {rangeWords(snapshot.range).phrase} · summarized{' '}
      <Figure>{snapshot.aiSummarizedCount}</Figure> with AI · categorized <Figure>{snapshot.categorizedCount}</Figure>
      {labeled > 0 && (
        <>
          {' '}
          (<Figure>{labeled}</Figure> smart-labeled)
        </>
      )}{' '}
      · <Figure>{plural(snapshot.aiRepliesTotal, 'AI reply', 'AI replies')}</Figure>
      {sent > 0 || waiting > 0 ? ` (${sent} sent, ${waiting} waiting)` : ' ready when needed'}.
    </>
  )
}

/**
 * Keeps a number and its noun, such as "3 mailboxes", on one line when the sentence wraps.
 */
function Figure({ children }: { readonly children: ReactNode }) {
  return <b className="whitespace-nowrap font-semibold text-ink">{children}</b>
}

/**
 * A running sync takes precedence over the time of the last one. Otherwise the dot is green if
 * there is a sync time and faint if there is none; the words beside it say the same, so the dot is
 * hidden from screen readers.
 */
function SyncChip({ lastSyncedAt, now }: { readonly lastSyncedAt: number | undefined; readonly now: number }) {
  const syncing = useApp(({ syncing }) => syncing)
  return (
    <span className={`${CHIP} ${GREY}`}>
      {syncing ? (
        <RotateCw aria-hidden size={12} className="animate-spin" />
      ) : (
        <span aria-hidden className={`size-1.5 rounded-full ${lastSyncedAt ? 'bg-(--tone-green)' : 'bg-faint'}`} />
      )}
      {syncing ? 'Syncing mailboxes…' : formatRelativeSync(lastSyncedAt, now)}
    </span>
  )
}

function AiChip() {
  const ai = useApp(({ ai }) => ai)
  const hasService = useApp(({ hasAiService }) => hasAiService)
  // Asks canUseAi and not hasAiAccess, so the chip turns grey when the quota is used up although
  // the account still has access. It stays clickable in every state, and aiSettingsTab chooses the
  // tab that fits the account.
  const look = canUseAi(ai) ? 'bg-accent-soft text-accent-ink hover:bg-accent/15' : `${GREY} hover:bg-fill-strong`
  return (
    <button
      type="button"
      className={`${CHIP_BUTTON} ${look}`}
      onClick={() => useUi.getState().openSettings(aiSettingsTab(ai))}
    >
      <Sparkles aria-hidden size={13} />
      {aiStatus(ai, hasService)}
    </button>
  )
}

/**
 * The order of the checks matters. An own key settles the text before access or quota is looked
 * at. Without access, hasService decides whether to offer the service or the user's own key. Only
 * an account with access and no own key gets to the last line, where a failing canUseAi can be put
 * down to the quota.
 */
function aiStatus(ai: AiAccount | null, hasService: boolean): string {
  if (ai?.ownKey) return 'Own API key'
  if (!hasAiAccess(ai)) return hasService ? 'Connect Pelliwick AI' : 'Add key'
  return canUseAi(ai) ? 'Pelliwick AI active' : 'AI quota reached'
}
