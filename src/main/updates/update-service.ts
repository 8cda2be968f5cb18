/*
 * Decides when to check for, download and install updates, and holds the one status that the page
 * is shown. Requests and timers start work on the driver; its events come back through `listen`
 * and move the status on. Both a check and a download may fail by event and by rejection, so
 * `failureReported` is reset before each. From `downloaded` on only an install leads further, and
 * checks, progress and late failures leave that status alone.
 */
import type { UpdateState, UpdateStatus } from '../../bridge/system.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import type { JsonStore } from '../storage/json-store.ts'
import { cleanUpdateError } from './clean-update-error.ts'
import type { UnavailableReason } from './update-feed.ts'

const INITIAL_UPDATE_CHECK_DELAY_MS = 10_000
const UPDATE_CHECK_INTERVAL_MS = 4 * 60 * 60_000
const RESUME_UPDATE_CHECK_MIN_AGE_MS = 30 * 60_000
const PROGRESS_EMIT_INTERVAL_MS = 250

export interface UpdateVersion {
  readonly version: string
  readonly releaseDate?: string
}

export interface DownloadProgress {
  readonly percent: number
  readonly transferred: number
  readonly total: number
}

/** What the platform's updater reports while it works. */
export interface UpdateEvents {
  checking(): void
  available(update: UpdateVersion): void
  notAvailable(): void
  progress(progress: DownloadProgress): void
  downloaded(update: UpdateVersion): void
  failed(error: unknown): void
}

/** The platform's updater: it checks, downloads and installs; when is decided here. */
export interface UpdateDriver {
  /** Ends once the answer has been reported. */
  checkForUpdates(): Promise<void>
  downloadUpdate(): Promise<void>
  quitAndInstall(): void
  /**
   * Called once, while the service is being built, so the listener is there before the first
   * check.
   */
  listen(events: UpdateEvents): void
}

export type UpdateSettings = JsonStore<{ autoDownload: boolean }>

interface UpdateServiceOptions {
  readonly currentVersion: string
  readonly settings: UpdateSettings
  /** Why this build can't update itself, or null. */
  readonly unavailable: UnavailableReason | null
  /** Absent where the build can't update itself. */
  readonly driver: UpdateDriver | null
  /** Ends what runs, within bounds, before the program is replaced. */
  readonly prepareForInstall: () => Promise<void>
  /** Starts the program again as it was. */
  readonly restart: () => void
  readonly onStateChange: (state: UpdateState) => void
}

/** Keeps the program up to date and the page informed. */
export class UpdateService {
  private readonly options: UpdateServiceOptions
  private readonly driver: UpdateDriver | null
  private status: UpdateStatus
  /**
   * When a check last got an answer; a failed check leaves it as it was.
   */
  private lastCheckedAt: number | null = null
  /**
   * Outlives a failed check or download, so that the user can try the download again. Only the
   * answer that there is nothing new clears it.
   */
  private available: UpdateVersion | null = null
  /** Whether the user waits for the running check; others fail without a word. */
  private requested = false
  /** A failure comes both as an event and from the call: only the first counts. */
  private failureReported = false
  private progressShownAt = 0
  /**
   * True from an accepted `install` until its preparation or the installing fails. Meanwhile
   * background checks are held back and any reported failure counts as the install's.
   */
  private installing = false
  private firstCheck: NodeJS.Timeout | undefined
  private regularCheck: NodeJS.Timeout | undefined

  constructor(options: UpdateServiceOptions) {
    const { unavailable, driver } = options
    this.options = options
    // A reason against updating drops even a driver that was given, so other methods need to test
    // only for the driver.
    this.driver = unavailable === null ? driver : null
    this.status =
      unavailable === null ? { phase: 'idle', lastCheckedAt: null } : { phase: 'unavailable', reason: unavailable }
    this.driver?.listen({
      checking: () => this.checking(),
      available: (update) => this.found(update),
      notAvailable: () => this.upToDate(),
      progress: (progress) => this.showProgress(progress),
      downloaded: (update) => this.downloaded(update),
      failed: (error) => this.failed(error)
    })
  }

  getState(): UpdateState {
    return {
      currentVersion: this.options.currentVersion,
      autoDownload: this.autoDownload,
      status: this.status
    }
  }

  /**
   * Does nothing while the regular timer is set, so repeated calls don't double the checks. The
   * timers are unreferenced: they alone don't keep the process running.
   */
  start(): void {
    if (!this.driver || this.regularCheck) return
    this.firstCheck = setTimeout(() => this.checkInBackground(), INITIAL_UPDATE_CHECK_DELAY_MS)
    this.regularCheck = setInterval(() => this.checkInBackground(), UPDATE_CHECK_INTERVAL_MS)
    this.firstCheck.unref()
    this.regularCheck.unref()
  }

  stop(): void {
    clearTimeout(this.firstCheck)
    clearInterval(this.regularCheck)
    // Lets `start` set the timers anew, as it must after a failed preparation.
    this.regularCheck = undefined
  }

  checkOnResume(): void {
    // Without an answered check the age is infinite, so a resume checks at once. After 29 minutes
    // it doesn't, after 30 it does.
    const age = this.lastCheckedAt === null ? Number.POSITIVE_INFINITY : Date.now() - this.lastCheckedAt
    if (age >= RESUME_UPDATE_CHECK_MIN_AGE_MS) this.checkInBackground()
  }

  setAutoDownload(enabled: boolean): UpdateState {
    this.options.settings.set('autoDownload', enabled)
    this.tell()
    // Only an update that is waiting starts now; after a failed download, switching this on
    // doesn't try again.
    if (enabled && this.status.phase === 'available') void this.startDownload(false)
    return this.getState()
  }

  /**
   * Answers with the current state when there is no driver or work is under way. A failed check
   * doesn't reject: it shows in the status.
   */
  async check(): Promise<UpdateState> {
    if (this.driver && !this.isBusy()) await this.runCheck(this.driver, true)
    return this.getState()
  }

  async download(): Promise<UpdateState> {
    // Without a known update this only checks, and what that finds is downloaded at once just when
    // automatic downloads are on.
    if (!this.available) return this.check()
    await this.startDownload(true)
    return this.getState()
  }

  async install(): Promise<void> {
    const { driver } = this
    if (!driver || this.status.phase !== 'downloaded') {
      throw new UserFacingError('Download the update before restarting to install it.')
    }
    if (this.installing) return
    this.installing = true
    // No timer may start a check while the program is being shut down.
    this.stop()
    try {
      await this.options.prepareForInstall()
    } catch (error) {
      // Nothing was replaced, so the service goes back to work: the update stays downloaded and
      // `install` can be called again.
      this.installing = false
      this.start()
      throw error
    }
    // The page gets its answer first.
    setImmediate(() => driver.quitAndInstall())
  }

  private get autoDownload(): boolean {
    // Anything but a plain false counts as on, even a value of the wrong type in an edited file.
    return this.options.settings.get('autoDownload') !== false
  }

  private isBusy(): boolean {
    // A finished download counts as busy, since a new check would replace its status.
    return ['checking', 'downloading', 'downloaded'].includes(this.status.phase)
  }

  private checkInBackground(): void {
    if (!this.driver || this.installing || this.isBusy()) return
    if (this.status.phase === 'available' && this.autoDownload) void this.startDownload(false)
    else void this.runCheck(this.driver, false)
  }

  private async runCheck(driver: UpdateDriver, requested: boolean): Promise<void> {
    // Set before the driver is called, because its events may arrive during the call and read
    // both.
    this.requested = requested
    this.failureReported = false
    this.show({ phase: 'checking' })
    try {
      await driver.checkForUpdates()
    } catch (error) {
      if (!this.failureReported) this.checkFailed(error)
    }
  }

  private async startDownload(requested: boolean): Promise<void> {
    const { driver, available } = this
    // Keeps a second download from starting beside a running one, whether the user or the service
    // asks.
    if (!driver || !available || this.status.phase === 'downloading' || this.status.phase === 'downloaded') return
    this.requested = requested
    this.failureReported = false
    this.progressShownAt = 0
    this.show({ phase: 'downloading', version: available.version, percent: 0, transferred: 0, total: 0 })
    try {
      await driver.downloadUpdate()
    } catch (error) {
      if (!this.failureReported) this.downloadFailed(error, available.version)
    }
  }

  private checking(): void {
    // The driver's own notice may come late and must not hide a download.
    if (this.status.phase !== 'downloading' && this.status.phase !== 'downloaded') this.show({ phase: 'checking' })
  }

  private found(update: UpdateVersion): void {
    this.lastCheckedAt = Date.now()
    // Has to be set before the download starts, which takes its version from here.
    this.available = update
    this.show({ phase: 'available', ...update })
    if (this.autoDownload) void this.startDownload(false)
  }

  private upToDate(): void {
    this.lastCheckedAt = Date.now()
    this.available = null
    this.show({ phase: 'not-available', checkedAt: this.lastCheckedAt })
  }

  private showProgress(progress: DownloadProgress): void {
    const { status } = this
    // A report outside the downloading phase still counts if an update is known, and puts the
    // status back to downloading.
    const version = status.phase === 'downloading' ? status.version : this.available?.version
    if (status.phase === 'downloaded' || version === undefined) return
    // Rounds and keeps within 0 to 100: 1.4 becomes 1, 130 becomes 100, and NaN becomes 0.
    const percent = Math.min(100, Math.max(0, Math.round(progress.percent) || 0))
    const unchanged = percent !== 100 && status.phase === 'downloading' && status.percent === percent
    const now = Date.now()
    // The same percentage again within 250 ms is dropped. A changed one and 100 pass at once, so
    // the end is never held back.
    if (unchanged && now - this.progressShownAt < PROGRESS_EMIT_INTERVAL_MS) return
    this.progressShownAt = now
    this.show({
      phase: 'downloading',
      version,
      percent,
      transferred: Math.max(0, progress.transferred),
      total: Math.max(0, progress.total)
    })
  }

  private downloaded(update: UpdateVersion): void {
    // Merged, so a release date from the check survives when the download's report has none.
    this.available = { ...this.available, ...update }
    this.show({ phase: 'downloaded', ...this.available })
  }

  private failed(error: unknown): void {
    this.failureReported = true
    // Asked first, because the phase is still `downloaded` during an install and `checkFailed`
    // would drop the error.
    if (this.installing) this.installFailed(error)
    else if (this.status.phase === 'downloading' && this.available) this.downloadFailed(error, this.available.version)
    else this.checkFailed(error)
  }

  private checkFailed(error: unknown): void {
    if (this.status.phase === 'downloaded') return
    const message = cleanUpdateError(error)
    if (this.requested) {
      this.show({ phase: 'error', message })
      return
    }
    console.warn(`[updater] background update check failed: ${message}`)
    // Nobody waits for this check, so the status returns to idle instead of showing an error.
    this.show({ phase: 'idle', lastCheckedAt: this.lastCheckedAt })
  }

  private downloadFailed(error: unknown, version: string): void {
    if (this.status.phase === 'downloaded') return
    const message = cleanUpdateError(error)
    console.warn(`[updater] update download failed (${version}): ${message}`)
    // Shown even when the service started the download by itself. The version tells this failure
    // from that of a check.
    this.show({ phase: 'error', message, version })
  }

  /** By now everything has been shut down for the install: only a fresh start brings the program back. */
  private installFailed(error: unknown): void {
    console.error('[updater] could not install the update:', error)
    // Cleared first, so that a repeated report of the same failure doesn't restart twice.
    this.installing = false
    this.options.restart()
  }

  private show(status: UpdateStatus): void {
    // The status has to be in place before `tell`, which sends the state as it then stands.
    this.status = status
    this.tell()
  }

  private tell(): void {
    this.options.onStateChange(this.getState())
  }
}
