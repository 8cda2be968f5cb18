import { MailCheck, MailSearch } from 'lucide-react'
import { useReaderOpen } from '../../composer/use-reader-open.ts'
import { canUseAi } from '../../insights/ai-access.ts'
import { type ReplyDraftSettings, useReplySettings } from '../../insights/replies/reply-settings.ts'
import { useReplyDrafts } from '../../insights/replies/reply-status.ts'
import { useReplyQueue } from '../../insights/replies/use-reply-queue.ts'
import { EmptyNote } from '../../kit/empty-note.tsx'
import { PANE_LIMITS } from '../../kit/pane-widths.ts'
import { Spinner } from '../../kit/spinner.tsx'
import { pillTinted } from '../../kit/styles.ts'
import { useApp } from '../../state/app.ts'
import { useNow } from '../../state/clock.ts'
import { checkInboxNow } from '../check-inbox.ts'
import { QUEUE_PLACE, ReplyCard } from './reply-card.tsx'
import { ReplySettings } from './reply-settings-card.tsx'
import { replySyncLine } from './sync-line.ts'

const HEADING = 'font-semibold text-[15px]'

/** The replies that wait to be sent, and how they are written. */
export function ReplyDraftsPane() {
  const readerOpen = useReaderOpen()
  const checking = useReplyDrafts(({ checking }) => checking)
  const settings = useReplySettings()
  return (
    <section
      aria-label="Reply drafts"
      data-keyboard-home
      tabIndex={-1}
      style={{ minWidth: PANE_LIMITS.list.min }}
      className={`@container outline-hidden flex flex-1 flex-col ${readerOpen ? 'border-line border-r-[0.5px]' : ''}`}
    >
      <header
        className={`drag-region flex h-[68px] shrink-0 items-center justify-between gap-2 border-line border-b-[0.5px] @min-[520px]:pl-5 pl-4 ${readerOpen ? 'pr-3' : 'pr-window-controls'}`}
      >
        <h1 className="truncate font-bold text-xl">Reply drafts</h1>
        <button type="button" title="Check inbox" disabled={checking} onClick={checkInboxNow} className={pillTinted}>
          {checking ? <Spinner /> : <MailSearch aria-hidden size={15} />}
          <span className="@max-[340px]:sr-only">{checking ? 'Checking…' : 'Check inbox'}</span>
        </button>
      </header>
      <div className="relative min-h-0 flex-1 overflow-y-auto">
        <div className="mx-auto flex max-w-[760px] flex-col gap-8 px-4 pt-5 pb-12">
          <WaitingReplies settings={settings} />
          {settings && (
            <section aria-label="How replies are written" className="flex flex-col gap-3">
              <h2 className={HEADING}>How replies are written</h2>
              <ReplySettings stored={settings} />
              <SyncLine />
            </section>
          )}
        </div>
      </div>
    </section>
  )
}

function WaitingReplies({ settings }: { readonly settings: ReplyDraftSettings | undefined }) {
  const queue = useReplyQueue()
  const checking = useReplyDrafts(({ checking }) => checking)
  const problem = useReplyDrafts(({ problem }) => problem)
  const showAccount = useApp(({ accounts }) => accounts.length > 1)
  const hasAi = useApp(({ ai }) => canUseAi(ai))
  const now = useNow()
  return (
    <section aria-label="Replies waiting" className="flex flex-col gap-3">
      <div className="flex items-center gap-2">
        <h2 tabIndex={-1} data-place={QUEUE_PLACE} className={`shrink-0 outline-hidden ${HEADING}`}>
          Waiting for you
        </h2>
        {queue && queue.length > 0 && <span className="text-muted tabular-nums">{queue.length}</span>}
        {checking && (
          <span className="ml-auto flex min-w-0 items-center gap-1.5 text-muted text-sm">
            <Spinner />
            <span className="truncate">Reading your recent mail…</span>
          </span>
        )}
      </div>
      {/* Without AI, the settings below say so, and lead to it. */}
      {problem !== null && hasAi && <p className="text-sm text-warning">{problem}</p>}
      {queue?.map((reply) => (
        <ReplyCard key={reply.draft.id} reply={reply} showAccount={showAccount} now={now} />
      ))}
      {queue?.length === 0 && settings && <EmptyQueue enabled={settings.enabled} />}
    </section>
  )
}

function EmptyQueue({ enabled }: { readonly enabled: boolean }) {
  return (
    <EmptyNote icon={MailCheck} title="No replies waiting" className="py-8">
      {enabled
        ? 'When new mail needs an answer, its reply shows up here for you to send.'
        : 'Turn on drafting below, or use Check inbox to have replies written for your recent mail.'}
    </EmptyNote>
  )
}

function SyncLine() {
  const status = useReplyDrafts(({ sync }) => sync)
  const hasService = useApp(({ hasAiService }) => hasAiService)
  const now = useNow()
  const line = hasService ? replySyncLine(status, now) : undefined
  return line && <p className={`px-1 text-sm ${line.error ? 'text-danger' : 'text-muted'}`}>{line.text}</p>
}
