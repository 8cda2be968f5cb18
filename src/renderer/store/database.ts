import { Dexie, type EntityTable, type PromiseExtended, type Table } from 'dexie'
import type { CalendarFeed } from '../../shared/calendar/calendar-feed.ts'
import type { SmartLabel } from '../../shared/insight.ts'
import type { AssistantChat } from './assistant-chat.ts'
import type { HeldMove } from './held-move.ts'
import type { MailMetadata, StoredInsight } from './insight-row.ts'
import type { MessageBody, MessageRow } from './message-row.ts'
import type { ReplyCheck, ReplyDraft } from './reply-draft.ts'
import { announceRowChanges } from './row-changes.ts'
import type { SavedDraft } from './saved-draft.ts'
import type { SyncState } from './sync-state.ts'
import type { Todo } from './todo.ts'
import { moveBodiesOut } from './upgrades/move-bodies-out.ts'
import { reopenImapHistory, repairImapCheckpoints } from './upgrades/repair-checkpoints.ts'
import { repairLeakedMarkup } from './upgrades/repair-leaked-markup.ts'
import { repairPaperclipsAndDates } from './upgrades/repair-paperclips-and-dates.ts'
import { repairThreadReferences } from './upgrades/repair-thread-references.ts'
import { requireTodoConfirmation } from './upgrades/require-todo-confirmation.ts'

export interface CachedFeed extends Pick<CalendarFeed, 'events' | 'truncated'> {
  readonly calendarId: string
  readonly fetchedAt: number
}

/** One setting or small record; each key has its owner. */
export interface PrefEntry {
  readonly key: string
  readonly value: unknown
}

const REOPEN_AFTER_MS = 1000

const MESSAGE_INDEXES = 'id, accountId, folder, threadId, date, messageId, *labels, [accountId+folder]'
const UID_INDEX = '[accountId+folder+uid]'
const GMAIL_INDEXES = '[accountId+gmailMessageId], [accountId+folder+gmailMessageId]'
const LIST_INDEXES = 'pinnedAt, [accountId+folder+date]'
const METADATA_INDEXES = 'id, accountId, [accountId+gmailMessageId], [accountId+messageId]'
/** Of records that keep a message's row aside. */
const KEPT_ROW_INDEXES = '*row.labels, *row.discoveredLabels'

/** The page's database: the only stored copy of the mail and of all that the user did to it. */
export class PelliwickDB extends Dexie {
  declare readonly messages: EntityTable<MessageRow, 'id'>
  declare readonly bodies: EntityTable<MessageBody, 'id'>
  declare readonly insights: EntityTable<StoredInsight, 'mailId'>
  declare readonly todos: EntityTable<Todo, 'id'>
  declare readonly syncStates: Table<SyncState, [accountId: string, folder: string]>
  declare readonly labels: EntityTable<SmartLabel, 'id'>
  declare readonly prefs: EntityTable<PrefEntry, 'key'>
  declare readonly assistantChats: EntityTable<AssistantChat, 'id'>
  declare readonly drafts: EntityTable<SavedDraft, 'id'>
  declare readonly mailMetadata: EntityTable<MailMetadata, 'id'>
  declare readonly calendarFeeds: EntityTable<CachedFeed, 'calendarId'>
  declare readonly replyDrafts: EntityTable<ReplyDraft, 'id'>
  declare readonly replyChecks: EntityTable<ReplyCheck, 'id'>
  declare readonly heldMoves: Table<HeldMove, [moveId: string, id: string]>

  /** Tells what each transaction did to the message rows, once it is committed. */
  readonly onRowsChanged = announceRowChanges(this)

  constructor(name = 'pelliwick') {
    // Rows are never changed in place, so live queries may share them instead of copying thousands.
    super(name, { cache: 'immutable' })

    // A version lists only the tables that it lays out anew.
    this.version(1).stores({
      messages: `${MESSAGE_INDEXES}, ${UID_INDEX}`,
      insights: 'mailId',
      todos: 'id, mailId, dueAt, createdAt',
      syncStates: '[accountId+folder], accountId',
      labels: 'id',
      automations: 'id',
      prefs: 'key'
    })
    this.version(2).upgrade(repairLeakedMarkup)
    this.version(3).stores({ bodies: 'id' }).upgrade(moveBodiesOut)
    this.version(4).stores({ assistantChats: 'id, updatedAt' })
    this.version(5).stores({ drafts: 'id, accountId, updatedAt' })
    this.version(6).stores({
      messages: `${MESSAGE_INDEXES}, ${UID_INDEX}, ${GMAIL_INDEXES}`,
      mailMetadata: METADATA_INDEXES
    })
    this.version(7).upgrade(requireTodoConfirmation)
    this.version(8).stores({ calendarFeeds: 'calendarId, fetchedAt' })
    this.version(9).stores({ replyDrafts: 'id, date', replyChecks: 'id, checkedAt' })
    this.version(10).upgrade(repairThreadReferences)
    this.version(11).upgrade(repairImapCheckpoints)
    this.version(12).upgrade(reopenImapHistory)
    this.version(13).stores({
      messages: `${MESSAGE_INDEXES}, ${UID_INDEX}, ${GMAIL_INDEXES}, ${LIST_INDEXES}`,
      heldMoves: '[moveId+id], accountId'
    })
    this.version(14).upgrade(repairPaperclipsAndDates)
    this.version(15).stores({
      messages: `${MESSAGE_INDEXES}, ${UID_INDEX}, ${GMAIL_INDEXES}, ${LIST_INDEXES}, *discoveredLabels`,
      insights: 'mailId, *labels',
      mailMetadata: `${METADATA_INDEXES}, ${KEPT_ROW_INDEXES}, *insight.labels`,
      heldMoves: `[moveId+id], accountId, ${KEPT_ROW_INDEXES}`
    })
    this.version(16).stores({
      mailMetadata: `${METADATA_INDEXES}, ${KEPT_ROW_INDEXES}, *insight.labels, leftAt`,
      heldMoves: `[moveId+id], accountId, ${KEPT_ROW_INDEXES}, [accountId+row.messageId]`
    })
  }

  /** Dexie remembers a failed opening for good, but a disk that is full now may have room in a moment. */
  override open(): PromiseExtended<Dexie> {
    const opening = super.open()
    opening.catch(() => {
      setTimeout(() => {
        if (this.hasFailed()) this.close({ disableAutoOpen: false })
      }, REOPEN_AFTER_MS)
    })
    return opening
  }
}

/** The one database of the page; it opens with its first use. */
export const db = new PelliwickDB()
