import { RefreshCw } from 'lucide-react'
import { useMemo } from 'react'
import type { Insight } from '../../shared/insight.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { isQuotaUsedUp } from '../insights/ai-access.ts'
import { openQuotaSubscriptionPrompt } from '../insights/ai-quota.ts'
import { collectMailLinks } from '../insights/digests/mail-links.ts'
import { hasSummaryLinks, stripLinkRefs, summaryLinks } from '../insights/digests/summary-links.ts'
import { SparkleIcon } from '../kit/icons.tsx'
import { FOCUS_RING, linkButton, pillTinted } from '../kit/styles.ts'
import { SummaryLinks } from '../mail-actions/summary-links.tsx'
import { useApp } from '../state/app.ts'
import { SkeletonLines } from './skeleton-lines.tsx'
import type { SummaryState } from './summary-state.ts'

interface SummaryCardProps {
  readonly message: MailMessage
  readonly insight: Insight | null | undefined
  readonly state: SummaryState
  readonly onSummarize: () => void
  readonly onRegenerate: () => void
}

/** A mail in a few lines, or the offer to write them. */
export function SummaryCard({ message, insight, state, onSummarize, onRegenerate }: SummaryCardProps) {
  if (state === 'missing') return <SummarizePrompt onSummarize={onSummarize} />
  if (state === 'ready' && !insight) return null
  const loading = state === 'loading'
  return (
    <div
      role="note"
      aria-label="Summary"
      aria-busy={loading}
      className="flex select-text flex-col gap-2 rounded-[20px] bg-accent-soft p-4"
    >
      <div className="flex min-h-6 items-center gap-2">
        <span className={`text-accent-ink ${loading ? 'animate-pulse' : ''}`}>
          <SparkleIcon size={17} />
        </span>
        <h2 className="font-semibold">Summary</h2>
        {!loading && insight?.source === 'heuristic' && <OfflineNote />}
        {!loading && <RegenerateButton onRegenerate={onRegenerate} />}
      </div>
      {loading || !insight ? <SummarySkeleton /> : <SummaryText message={message} insight={insight} />}
    </div>
  )
}

function SummarizePrompt({ onSummarize }: Pick<SummaryCardProps, 'onSummarize'>) {
  return (
    <button type="button" onClick={onSummarize} className={`${pillTinted} self-start`}>
      <SparkleIcon size={16} />
      Summarize the email
    </button>
  )
}

/** Says that no AI wrote this, and what would change that. */
function OfflineNote() {
  const usedUp = useApp(({ ai }) => Boolean(ai?.signedIn && !ai.ownKey && ai.quota && isQuotaUsedUp(ai.quota)))
  return (
    <>
      <span className="text-muted text-xs">basic extract, AI unavailable</span>
      {usedUp && (
        <button
          type="button"
          className={`${linkButton} text-xs`}
          onClick={() => openQuotaSubscriptionPrompt('summarize')}
        >
          Upgrade
        </button>
      )}
    </>
  )
}

function RegenerateButton({ onRegenerate }: Pick<SummaryCardProps, 'onRegenerate'>) {
  return (
    <button
      type="button"
      title="Summarize this email again"
      onClick={onRegenerate}
      className={`ml-auto flex items-center gap-1.5 rounded-full px-2 py-1 text-muted text-xs hover:bg-fill hover:text-ink ${FOCUS_RING}`}
    >
      <RefreshCw aria-hidden size={13} />
      Regenerate
    </button>
  )
}

function SummarySkeleton() {
  return (
    <>
      <p className="text-muted">Reading this email…</p>
      <SkeletonLines label="Generating summary" widths={[92, 78, 64]} />
    </>
  )
}

interface SummaryTextProps {
  readonly message: MailMessage
  readonly insight: Insight
}

function SummaryText({ message: { html, text }, insight }: SummaryTextProps) {
  const links = useMemo(
    () => (hasSummaryLinks(insight) ? summaryLinks(insight, collectMailLinks({ html, text })) : []),
    [insight, html, text]
  )
  return (
    <>
      <ul dir="auto" className="flex list-disc flex-col gap-1 ps-5 marker:text-muted">
        {insight.summary.map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a summary is replaced as a whole.
          <li key={index} className="wrap-anywhere">
            {stripLinkRefs(line)}
          </li>
        ))}
      </ul>
      {links.length > 0 && <SummaryLinks links={links} className="pl-5" />}
    </>
  )
}
