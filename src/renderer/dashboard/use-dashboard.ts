import { useEffect, useMemo, useState } from 'react'
import { loadDashboardActivity } from '../insights/dashboard-activity.ts'
import { insightFacts } from '../insights/digests/ai-summaries.ts'
import { loadReplySettings } from '../insights/replies/reply-settings.ts'
import { loadMissingFolderLists } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { useNow } from '../state/clock.ts'
import { db } from '../store/database.ts'
import { listReplyDrafts } from '../store/reply-drafts.ts'
import { useLiveQuery } from '../store/use-live-query.ts'
import { computeDashboard, type DashboardRecords } from './figures/compute-dashboard.ts'
import { MailFollower } from './figures/mail-follower.ts'
import type { CountedMail } from './figures/merged-mail.ts'
import type { DashboardRange } from './figures/ranges.ts'
import type { DashboardSnapshot } from './figures/snapshot.ts'

interface Failure {
  readonly error: unknown
}

/**
 * The figures of a range; nothing until the first are there. Range and time change only the counting: nothing is
 * read again for them. A database that can't be read is thrown, as wrong figures would be worse than none.
 */
export function useDashboard(range: DashboardRange): DashboardSnapshot | undefined {
  const ready = useApp(({ ready }) => ready)
  const accounts = useApp(({ accounts }) => accounts)
  const now = useNow()
  const mail = orThrow(useCountedMail())
  const records = orThrow<DashboardRecords>(
    useLiveQuery('dashboard', () => readRecords().catch((error: unknown) => ({ error })))
  )

  // They tell which folders hold sent mail, spam and trash.
  useEffect(() => loadMissingFolderLists(accounts.map(({ id }) => id)), [accounts])

  return useMemo(() => {
    if (!ready || !mail || !records) return undefined
    return computeDashboard({ ...records, accounts, mail, insights: insightFacts.byMailId, range, now })
  }, [ready, records, accounts, mail, range, now])
}

function useCountedMail(): CountedMail | Failure | undefined {
  const [mail, setMail] = useState<CountedMail | Failure>()
  useEffect(() => {
    const follower = new MailFollower({ onMail: setMail, onFailure: (error) => setMail({ error }) })
    return () => follower.stop()
  }, [])
  return mail
}

async function readRecords(): Promise<DashboardRecords> {
  const [labels, todos, replyDrafts, syncStates, chatTimes, activity, { settings }] = await Promise.all([
    db.labels.toArray(),
    db.todos.toArray(),
    listReplyDrafts(db),
    db.syncStates.toArray(),
    // A chat can hold megabytes; its index tells enough.
    db.assistantChats.orderBy('updatedAt').keys(),
    loadDashboardActivity(),
    loadReplySettings()
  ])
  return { labels, todos, replyDrafts, syncStates, chatTimes: chatTimes.map(Number), activity, replySettings: settings }
}

function orThrow<Answer extends object>(answer: Answer | Failure | undefined): Answer | undefined {
  if (answer && 'error' in answer) throw answer.error
  return answer
}
