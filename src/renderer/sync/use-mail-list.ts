/*
 * Turns the cached rows into what the inbox shows: the rows of the list, the unread counts of its
 * tabs with the reminders, and the user's own addresses. Both list hooks read a snapshot through
 * `useRows` and sift it with a test from `listTest`. Their memos compare by identity, so callers
 * must pass the same filter, set and folders while nothing has changed.
 */
import { useDeferredValue, useMemo, useRef } from 'react'
import { useApp } from '../state/app.ts'
import { useNow } from '../state/clock.ts'
import { activeTab, type ListTab, type MailFilter } from '../state/mail-filter.ts'
import type { View } from '../state/view.ts'
import { db } from '../store/database.ts'
import { sharedLiveQuery } from '../store/use-live-query.ts'
import type { ListRow, RowTest } from './conversations.ts'
import type { FolderReference } from './folders.ts'
import { type InboxActivity, recentInboxActivity, recentMessages } from './inbox-activity.ts'
import { hasCategoryTabs, listTest, rowSources } from './list-view.ts'
import { computeCounts, type MailCounts } from './mail-counts.ts'
import { buildMailList, followMailList, type MailListModel } from './mail-list-model.ts'
import { useSharedQuery } from './use-shared-query.ts'
import { useRows } from './view-rows.ts'

const NO_TODOS = [] as const
/**
 * One lasting value, so that it looks unchanged to hooks from render to render.
 */
const NO_FOLDERS: readonly FolderReference[] = []

/** The rows of the list, or nothing before the first are there. */
export function useMailList(
  view: View,
  tab: ListTab,
  search: string,
  filter: MailFilter,
  selfEmails: ReadonlySet<string>,
  folders: readonly FolderReference[]
): readonly ListRow[] | undefined {
  const snapshot = useRows(rowSources(view, folders))
  // The list may follow typing a little later; the text field may not.
  const needle = useDeferredValue(search)
  // The time is part of the test, so each tick of this clock makes a new test and a full rebuild.
  const now = useNow()
  const lists = useMemo(
    () => listTest(view, tab, needle, now, { filter, selfEmails, folders }),
    [view, tab, needle, now, filter, selfEmails, folders]
  )
  const last = useRef<{ readonly lists: RowTest; readonly model: MailListModel } | null>(null)
  // A model can be carried on only under the very test that built it. New mail under the same test
  // goes through `followMailList`; another tab, or one more letter in the search, makes a new test
  // and builds the list from scratch.
  return useMemo(() => {
    if (!snapshot) return undefined
    const known = last.current?.lists === lists ? last.current.model : null
    const model = known ? followMailList(known, snapshot, lists) : buildMailList(snapshot, lists)
    last.current = { lists, model }
    return model.rows
  }, [snapshot, lists])
}

export interface InboxSummary {
  readonly unread: MailCounts['byTab']
  readonly reminders: readonly InboxActivity[]
}

const labelsQuery = sharedLiveQuery(() => db.labels.toArray())

/** What the tabs count and the list reminds of; nothing where there are no tabs. */
export function useInboxActivity(
  view: View,
  tab: ListTab,
  filter: MailFilter,
  selfEmails: ReadonlySet<string>
): InboxSummary | undefined {
  // Hooks can't be skipped, so a view without tabs asks for the rows of no source.
  const hasTabs = hasCategoryTabs(view)
  // The list comes first; its tabs may count a moment later.
  const snapshot = useDeferredValue(useRows(hasTabs ? rowSources(view, NO_FOLDERS) : NO_FOLDERS))
  const labels = useSharedQuery(labelsQuery)
  const now = useNow()
  // The deferred snapshot may still be that of an earlier view, so a view without tabs drops it at
  // once.
  const conversations = hasTabs ? snapshot?.conversations : undefined
  const shownTab = activeTab(tab, filter)
  return useMemo(() => {
    if (!conversations || !labels) return undefined
    // Tests with all tabs and no search, so the counts don't change with the chosen tab or with
    // typing. Only the reminders depend on the tab shown.
    const listed = listTest(view, 'all', '', now, { filter, selfEmails })
    return {
      unread: computeCounts(conversations, NO_TODOS, now, listed).byTab,
      reminders: recentInboxActivity(recentMessages(conversations, now).filter(listed), labels, shownTab, now)
    }
  }, [conversations, labels, view, now, filter, selfEmails, shownTab])
}

/** The addresses of the user's accounts, as mail is compared with them. */
export function useSelfEmails(): ReadonlySet<string> {
  const accounts = useApp(({ accounts }) => accounts)
  return useMemo(() => new Set(accounts.map(({ email }) => email.trim().toLowerCase())), [accounts])
}
