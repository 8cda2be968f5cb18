import type { CalendarSyncEvent } from '../../bridge/calendars.ts'
import {
  type AccountSyncState,
  type AccountSyncStatus,
  FOCUS_SYNC_GAP_MS,
  MAX_SYNC_PAGES,
  offerAgain,
  SYNC_INTERVAL_MS,
  statusOfFailure,
  syncingAfter,
  syncPauseMs,
  syncStateFor
} from '../../shared/account-sync.ts'
import { singleFlight } from '../../shared/single-flight.ts'
import { accountOf, type SyncAccess } from '../account-sync/sync-access.ts'
import { SyncClient } from '../account-sync/sync-client.ts'
import { SyncError, type SyncErrorKind, syncFailureReason } from '../account-sync/sync-error.ts'
import type { ServiceSession } from '../ai/account/session-store.ts'
import type { CalendarStore } from './calendar-store.ts'
import { loggableError } from './loggable-error.ts'
import { applyAcks, applyPage, type LocalCalendars, type Merged, pendingChanges } from './merge-with-account.ts'

const SYNC_DELAY_MS = 1000

/** Failures that waiting won't mend: we and the service misunderstand each other. */
const FAULTS: readonly (SyncErrorKind | undefined)[] = ['invalid', 'too-large', 'bad-response']

export interface CalendarSyncOptions {
  readonly access: SyncAccess
  onEvent(event: CalendarSyncEvent): void
  /** How long changes are gathered before they go out. */
  readonly delayMs?: number
}

interface Run {
  readonly session: ServiceSession
  readonly account: string
  calendarsChanged: boolean
}

/** Keeps the calendars of this device in step with those of the account that is signed in. */
export class CalendarSync {
  private readonly store: CalendarStore
  private readonly options: CalendarSyncOptions
  private readonly now: () => number
  private readonly flight = singleFlight(() => this.runOnce())
  private lastStatus: AccountSyncStatus = { state: 'syncing' }
  private pause: { readonly account: string; readonly until: number } | undefined
  private timer: NodeJS.Timeout | undefined
  private interval: NodeJS.Timeout | undefined
  /** A focus before the start counts as little as one right after it. */
  private lastFocusRun = Infinity

  constructor(store: CalendarStore, options: CalendarSyncOptions, now: () => number) {
    this.store = store
    this.options = options
    this.now = now
    options.access.onSessionChange(() => this.sessionChanged())
  }

  status(): AccountSyncStatus {
    if (!this.isAvailable()) return { state: 'off' }
    return this.options.access.currentSession() ? this.lastStatus : { state: 'signed-out' }
  }

  /** Syncs now, and from now on every few minutes. */
  start(): void {
    this.lastFocusRun = this.now()
    this.interval = setInterval(() => void this.run(), SYNC_INTERVAL_MS)
    void this.run()
  }

  /** The user may be back from another device. */
  windowFocused(): void {
    if (this.now() - this.lastFocusRun < FOCUS_SYNC_GAP_MS) return
    this.lastFocusRun = this.now()
    void this.run()
  }

  /** Never fails: the status tells how it went. */
  async run(): Promise<AccountSyncStatus> {
    await this.flight({ rerunIfBusy: true }).catch((error: unknown) => logFailure(error))
    return this.status()
  }

  runSoon(delayMs = this.options.delayMs ?? SYNC_DELAY_MS): void {
    if (!this.isAvailable()) return
    clearTimeout(this.timer)
    this.timer = setTimeout(() => void this.run(), delayMs)
  }

  dispose(): void {
    clearInterval(this.interval)
    clearTimeout(this.timer)
  }

  /** The user signed in, out, or in to another account. */
  private sessionChanged(): void {
    if (!this.isAvailable()) return
    this.pause = undefined
    this.lastStatus = { state: 'syncing' }
    this.announce(false)
    this.runSoon(0)
  }

  private isAvailable(): boolean {
    return this.options.access.serviceUrl !== null
  }

  private async runOnce(): Promise<void> {
    if (!this.isAvailable()) return
    const session = this.options.access.currentSession()
    if (!session) return this.setStatus({ state: 'signed-out' })
    const run: Run = { session, account: accountOf(session), calendarsChanged: false }
    if (this.pause?.account === run.account && this.now() < this.pause.until) return
    this.pause = undefined

    this.setStatus(syncingAfter(this.lastStatus))
    try {
      this.adopt(run)
      await this.pull(run)
      await this.push(run)
      if (this.isCurrent(run)) this.setStatus({ state: 'synced', syncedAt: this.now() })
    } catch (error) {
      if (this.isCurrent(run)) this.setStatus(this.failed(run, error))
    } finally {
      if (run.calendarsChanged) this.announce(true)
    }
  }

  /** An account that is new to this device gets all its calendars. */
  private adopt(run: Run): void {
    if (this.store.syncState()?.account === run.account) return
    this.store.save(this.store.calendars().map(offerAgain), this.stateOf(run))
  }

  private async pull(run: Run): Promise<void> {
    const client = new SyncClient(run.session)
    for (let pages = 0; pages < MAX_SYNC_PAGES; pages++) {
      const { cursor } = this.stateOf(run)
      const page = await client.pull('calendars', cursor)
      if (!this.isCurrent(run)) return
      const isNews = page.items.length > 0 || page.reset || page.cursor !== cursor
      if (isNews) this.merge(run, (local) => applyPage(local, page, this.now()), page.cursor)
      if (!page.more || page.items.length === 0) return
    }
  }

  private async push(run: Run): Promise<void> {
    const client = new SyncClient(run.session)
    const pushed = new Set<string>()
    while (this.isCurrent(run)) {
      const sent = this.local(run)
      const changes = pendingChanges(sent, pushed)
      if (changes.length === 0) return
      for (const { key } of changes) pushed.add(key)
      const acks = await client.push('calendars', changes)
      if (this.isCurrent(run)) this.merge(run, (local) => applyAcks(local, sent.calendars, acks))
    }
  }

  /** Reads and writes without a wait in between, so that nothing the user does meanwhile is overwritten. */
  private merge(run: Run, apply: (local: LocalCalendars) => Merged, cursor = this.stateOf(run).cursor): void {
    const before = this.local(run)
    const { calendars, addresses, removals, changed } = apply(before)
    for (const [id, url] of addresses) if (before.addresses.get(id) !== url) this.store.setAddress(id, url)
    this.store.save(calendars, { account: run.account, cursor, removals })
    run.calendarsChanged ||= changed
    const kept = new Set(calendars.map(({ id }) => id))
    for (const { id } of before.calendars) if (!kept.has(id)) this.store.setAddress(id, null)
  }

  private local(run: Run): LocalCalendars {
    const calendars = this.store.calendars()
    const addresses = new Map<string, string>()
    for (const { id } of calendars) {
      const url = this.store.address(id)
      if (url !== null) addresses.set(id, url)
    }
    return { calendars, addresses, removals: this.stateOf(run).removals }
  }

  private stateOf({ account }: Run): AccountSyncState {
    return syncStateFor(account, this.store.syncState())
  }

  /** The user may sign out during any wait; what comes back after that belongs to nobody. */
  private isCurrent({ session }: Run): boolean {
    return this.options.access.currentSession()?.token === session.token
  }

  private failed({ session, account }: Run, error: unknown): AccountSyncStatus {
    const reason = syncFailureReason(error)
    if (reason === 'signed-out') this.options.access.endSession(session.token, error)
    const pauseMs = syncPauseMs(reason)
    if (pauseMs > 0) this.pause = { account, until: this.now() + pauseMs }
    const status = statusOfFailure(reason, this.lastStatus)
    if (status.state === 'error' && status.error === 'failed') logFailure(error)
    return status
  }

  private setStatus(status: AccountSyncStatus): void {
    if (JSON.stringify(status) === JSON.stringify(this.lastStatus)) return
    this.lastStatus = status
    this.announce(false)
  }

  private announce(calendarsChanged: boolean): void {
    this.options.onEvent({ status: this.status(), calendarsChanged })
  }
}

function kindOf(error: unknown): SyncErrorKind | undefined {
  return error instanceof SyncError ? error.kind : undefined
}

function logFailure(error: unknown): void {
  const level = FAULTS.includes(kindOf(error)) ? 'error' : 'warn'
  console[level](`[calendars] could not sync the calendars: ${loggableError(error)}`)
}
