import type { Worker } from 'node:worker_threads'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import type { ThreadOrder, ThreadReport } from './readings.ts'

/** The message itself is at fault, and would be again. Any other failure says nothing about it. */
export class UnreadableMessage extends Error {}

export interface ParseJob {
  readonly order: ThreadOrder
  /** A large message has a thread to itself. */
  readonly large: boolean
  resolve(result: unknown): void
  reject(error: unknown): void
}

export interface ThreadTimes {
  /** What one message may take. */
  readonly deadlineMs: number
  /** After so long without work a thread gives its memory back. */
  readonly idleMs: number
}

interface ThreadEvents {
  /** It has room for more. */
  onRoom(): void
  /** It is gone, and these messages have not had their turn. */
  onEnd(untouched: readonly ParseJob[]): void
}

/** A deadline is counted in steps: a computer that sleeps or stands still meanwhile uses up only one of them. */
const DEADLINE_STEPS = 20

/** One thread as the main process sees it. It ends with the first message that it doesn't get through. */
export class ParserThread {
  /** The first is being read. */
  readonly jobs: ParseJob[] = []
  private readonly worker: Worker
  private readonly events: ThreadEvents
  private readonly clock: NodeJS.Timeout
  private state: 'starting' | 'ready' | 'ended' = 'starting'
  /** Since the thread last got or finished work. */
  private steps = 0

  constructor(worker: Worker, { deadlineMs, idleMs }: ThreadTimes, events: ThreadEvents) {
    this.worker = worker
    this.events = events
    worker.on('message', (report: ThreadReport) => this.hear(report))
    // An error can overtake the reports before it, and would be laid at the wrong message's door. The exit never does.
    let reason = 'its thread ended'
    worker.on('error', (error) => {
      reason = error instanceof Error ? error.message : 'unknown error'
    })
    worker.on('exit', () => this.end(reason))
    const stepMs = deadlineMs / DEADLINE_STEPS
    this.clock = setInterval(() => {
      this.steps++
      if (this.jobs.length > 0 ? this.steps > DEADLINE_STEPS : this.steps * stepMs > idleMs)
        this.end('it took too long')
    }, stepMs).unref()
  }

  give(job: ParseJob): void {
    if (this.jobs.length === 0) this.steps = 0
    // A small one stays here, too, in case the thread ends before its turn. Copying a large one would be a pause.
    const given = job.order.source
    const source = job.large && given.byteLength === given.buffer.byteLength ? given : new Uint8Array(given)
    this.worker.postMessage({ ...job.order, source } satisfies ThreadOrder, [source.buffer as ArrayBuffer])
    this.jobs.push(job)
    this.worker.ref()
  }

  private hear(report: ThreadReport): void {
    if (this.state === 'ended') return
    this.steps = 0
    if (report.type === 'ready') {
      this.state = 'ready'
      return
    }
    const job = this.jobs.shift()
    if (report.type === 'read') job?.resolve(report.result)
    else job?.reject(report.userFacing ? new UserFacingError(report.message) : new UnreadableMessage(report.message))
    if (this.jobs.length === 0) this.worker.unref()
    this.events.onRoom()
  }

  private end(reason: string): void {
    if (this.state === 'ended') return
    const started = this.state === 'ready'
    this.state = 'ended'
    clearInterval(this.clock)
    void this.worker.terminate()
    if (started) this.jobs.shift()?.reject(new UnreadableMessage(reason))
    else for (const job of this.jobs.splice(0)) job.reject(new Error(`The mail parser did not start: ${reason}`))
    this.events.onEnd(this.jobs.splice(0))
  }
}
