import { useCallback, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import { emailKey } from '../../shared/email-address.ts'
import { useApp } from '../state/app.ts'
import { useNow } from '../state/clock.ts'
import { activeTab, type ListTab, type MailFilter } from '../state/mail-filter.ts'
import type { View } from '../state/view.ts'
import { db } from '../store/database.ts'
import type { ConversationRows } from '../store/grouped-rows.ts'
import type { LiveRowsSnapshot } from '../store/live-rows.ts'
import type { MessageRow } from '../store/message-row.ts'
import { sharedLiveQuery } from '../store/use-live-query.ts'
import type { ListRow, RowTest } from './conversations.ts'
import type { FolderReference } from './folders.ts'
import { CONVERSATIONS_AT_ONCE } from './in-steps.ts'
import { type InboxActivity, recentInboxActivity, recentMessages } from './inbox-activity.ts'
import { hasCategoryTabs, listTest, rowSources } from './list-view.ts'
import { MailCounter, type MailCounts } from './mail-counts.ts'
import {
  beginningOfList,
  buildMailList,
  buildMailListInSteps,
  followMailList,
  type MailListModel
} from './mail-list-model.ts'
import { useGathered } from './use-gathered.ts'
import { useSharedQuery } from './use-shared-query.ts'
import { useRows } from './view-rows.ts'

const NO_FOLDERS: readonly FolderReference[] = []

export interface ShownList {
  readonly rows: readonly ListRow[]
  /** Otherwise more of the stored mail is still to be read: what is missing here may yet come. */
  readonly complete: boolean
}

/** The rows of the list, or nothing before the first are there. */
export function useMailList(
  view: View,
  tab: ListTab,
  search: string,
  filter: MailFilter,
  selfEmails: ReadonlySet<string>,
  folders: readonly FolderReference[],
  outgoing: boolean
): ShownList | undefined {
  const snapshot = useRows(rowSources(view, folders))
  const now = useNow()
  const place = useMemo(() => ({ view, tab, filter }), [view, tab, filter])
  const lists = useMemo(
    () => listTest(view, tab, search, now, { filter, selfEmails, folders, outgoing }),
    [view, tab, search, now, filter, selfEmails, folders, outgoing]
  )
  const latest = useRef<Listing | null>(null)
  const [, redraw] = useState({})

  const current = snapshot && nextListing(latest.current, { place, lists, snapshot })
  if (current) latest.current = current
  const waiting = !current || current.onlyBeginning === true
  useEffect(() => {
    if (!snapshot || !waiting) return
    return buildMailListInSteps(snapshot, lists, (model) => {
      latest.current = { place, lists, model }
      redraw({})
    })
  }, [snapshot, waiting, place, lists])
  const shown = snapshot && latest.current
  if (!shown) return undefined
  const { model, onlyBeginning } = shown
  return { rows: model.rows, complete: model.snapshot.complete && !onlyBeginning }
}

interface Listing {
  /** What the user has chosen to see. */
  readonly place: object
  readonly lists: RowTest
  readonly model: MailListModel
  readonly onlyBeginning?: true
}

/**
 * The list at once where that is quick, and at least its beginning where the user has just gone there. Otherwise
 * nothing: the list may follow typing, or mail that comes in bulk, a little later, but the window waits for neither.
 */
function nextListing(
  latest: Listing | null,
  { place, lists, snapshot }: Omit<Listing, 'model'> & { readonly snapshot: LiveRowsSnapshot }
): Listing | undefined {
  const follows = latest?.lists === lists && !latest.onlyBeginning
  const followed = follows ? followMailList(latest.model, snapshot, lists) : undefined
  if (followed) return { place, lists, model: followed }
  if (snapshot.conversations.length > CONVERSATIONS_AT_ONCE) {
    if (latest?.place === place) return undefined
    const rows = beginningOfList(snapshot, lists)
    if (rows) return { place, lists, model: { rows, snapshot }, onlyBeginning: true }
  }
  return { place, lists, model: buildMailList(snapshot, lists) }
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
  const hasTabs = hasCategoryTabs(view)
  // The list comes first; its tabs may count a moment later.
  const snapshot = useDeferredValue(useRows(hasTabs ? rowSources(view, NO_FOLDERS) : NO_FOLDERS))
  const labels = useSharedQuery(labelsQuery)
  const now = useNow()
  const conversations = hasTabs ? snapshot?.conversations : undefined
  const shownTab = activeTab(tab, filter)
  const begin = useCallback(() => {
    const listed = listTest(view, 'all', '', now, { filter, selfEmails })
    const counter = new MailCounter(now, listed)
    const recent: (readonly MessageRow[])[] = []
    return {
      add(some: readonly ConversationRows[]) {
        counter.add(some)
        recent.push(recentMessages(some, now).filter(listed))
      },
      result: () => ({ unread: counter.result().byTab, recent: recent.flat() })
    }
  }, [view, now, filter, selfEmails])
  const found = useGathered(conversations, begin)
  return useMemo(
    () =>
      found && labels && { unread: found.unread, reminders: recentInboxActivity(found.recent, labels, shownTab, now) },
    [found, labels, shownTab, now]
  )
}

/** The addresses of the user's accounts, as mail is compared with them. */
export function useSelfEmails(): ReadonlySet<string> {
  const accounts = useApp(({ accounts }) => accounts)
  return useMemo(() => new Set(accounts.map(({ email }) => emailKey(email))), [accounts])
}
