import { emailKey } from '../../shared/email-address.ts'
import { db } from '../store/database.ts'
import { isRecord } from './stored-values.ts'

const DASHBOARD_ACTIVITY_KEY = 'dashboard-activity'
const MAX_ACTIVITY_EVENTS = 2000

/** The kinds of events, each with the counter that its oldest events end in. */
const COUNTERS = {
  'reply-draft-created': 'replyDraftCreated',
  'reply-draft-sent': 'replyDraftSent',
  'ai-reply-sent': 'aiReplySent',
  'reply-draft-discarded': 'replyDraftDiscarded'
} as const

export type ActivityKind = keyof typeof COUNTERS
export type ArchivedActivity = Readonly<Record<(typeof COUNTERS)[ActivityKind], number>>

export interface ActivityEvent {
  /** What it is about; the same kind and id count once. */
  readonly id: string
  readonly kind: ActivityKind
  readonly at: number
  readonly accountId?: string
  readonly accountEmail?: string
}

/** What became of replies that AI wrote, kept when the drafts themselves are long gone. */
export interface DashboardActivity {
  /** In the order in which they were recorded. */
  readonly events: readonly ActivityEvent[]
  /** How many older events of each kind there were. */
  readonly archived: ArchivedActivity
}

/** Without a time it happened now. */
export type ActivityInput = Pick<ActivityEvent, 'id'> & Partial<Omit<ActivityEvent, 'id' | 'kind'>>

export const EMPTY_DASHBOARD_ACTIVITY: DashboardActivity = {
  events: [],
  archived: { replyDraftCreated: 0, replyDraftSent: 0, aiReplySent: 0, replyDraftDiscarded: 0 }
}

export const recordReplyDraftCreated = (input: ActivityInput) => recordEvent('reply-draft-created', input)
export const recordReplyDraftSent = (input: ActivityInput) => recordEvent('reply-draft-sent', input)
export const recordAiReplySent = (input: ActivityInput) => recordEvent('ai-reply-sent', input)
export const recordReplyDraftDiscarded = (input: ActivityInput) => recordEvent('reply-draft-discarded', input)

async function recordEvent(kind: ActivityKind, input: ActivityInput): Promise<void> {
  const event = parseEvent({ at: Date.now(), ...input, kind })
  if (!event) return
  await db.transaction('rw', db.prefs, async () => {
    const { events, archived } = await loadDashboardActivity()
    if (events.some(({ id, kind }) => id === event.id && kind === event.kind)) return
    const all = [...events, event]
    const cut = all.slice(0, -MAX_ACTIVITY_EVENTS)
    const value: DashboardActivity = {
      events: all.slice(-MAX_ACTIVITY_EVENTS),
      archived: cut.reduce((counts, { kind }) => incrementArchived(counts, kind), archived)
    }
    await db.prefs.put({ key: DASHBOARD_ACTIVITY_KEY, value })
  })
}

export async function loadDashboardActivity(): Promise<DashboardActivity> {
  return readDashboardActivity((await db.prefs.get(DASHBOARD_ACTIVITY_KEY))?.value)
}

/** Reads whatever is stored; what isn't valid is left out. */
export function readDashboardActivity(value: unknown): DashboardActivity {
  if (!isRecord(value)) return EMPTY_DASHBOARD_ACTIVITY
  const archived = isRecord(value.archived) ? value.archived : {}
  return {
    events: Array.isArray(value.events) ? value.events.map(parseEvent).filter((event) => event !== undefined) : [],
    archived: {
      replyDraftCreated: nonNegInt(archived.replyDraftCreated),
      replyDraftSent: nonNegInt(archived.replyDraftSent),
      aiReplySent: nonNegInt(archived.aiReplySent),
      replyDraftDiscarded: nonNegInt(archived.replyDraftDiscarded)
    }
  }
}

function parseEvent(value: unknown): ActivityEvent | undefined {
  if (!isRecord(value)) return undefined
  const { id, kind, at, accountId, accountEmail } = value
  if (typeof id !== 'string' || id === '' || !isActivityKind(kind)) return undefined
  if (typeof at !== 'number' || !Number.isFinite(at) || at < 0) return undefined
  const email = typeof accountEmail === 'string' ? emailKey(accountEmail) : ''
  return {
    id,
    kind,
    at,
    ...(typeof accountId === 'string' && accountId !== '' && { accountId }),
    ...(email !== '' && { accountEmail: email })
  }
}

function isActivityKind(value: unknown): value is ActivityKind {
  return typeof value === 'string' && Object.hasOwn(COUNTERS, value)
}

function incrementArchived(archived: ArchivedActivity, kind: ActivityKind): ArchivedActivity {
  const counter = COUNTERS[kind]
  return { ...archived, [counter]: archived[counter] + 1 }
}

function nonNegInt(value: unknown): number {
  return typeof value === 'number' && Number.isInteger(value) && value >= 0 ? value : 0
}
