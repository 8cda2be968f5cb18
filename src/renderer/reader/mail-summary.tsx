import { useSyncExternalStore } from 'react'
import type { Insight } from '../../shared/insight.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { canUseAi } from '../insights/ai-access.ts'
import {
  type DigestStatus,
  digestStatus,
  onDigestQueueChange,
  summarizeAgain,
  summarizeNow
} from '../insights/digests/digest-queue.ts'
import { useApp } from '../state/app.ts'
import { SummaryCard } from './summary-card.tsx'
import { summaryState } from './summary-state.ts'

interface MailSummaryProps {
  readonly message: MailMessage
  readonly insight: Insight | null | undefined
  /** It is the message that was chosen; the others show a summary only where there is one. */
  readonly focus: boolean
}

/** The summary of an open message, as it is now. */
export function MailSummary({ message, insight, focus }: MailSummaryProps) {
  const status = useDigestStatus(message.id)
  // Whether an offline extract is enough depends on it.
  useApp(({ ai }) => canUseAi(ai))
  if (!focus && !insight && status === 'idle') return null
  return (
    <SummaryCard
      message={message}
      insight={insight}
      state={summaryState(insight, status)}
      onSummarize={() => summarizeNow(message.id)}
      onRegenerate={() => summarizeAgain(message.id)}
    />
  )
}

function useDigestStatus(mailId: string): DigestStatus {
  return useSyncExternalStore(onDigestQueueChange, () => digestStatus(mailId))
}
