import type { Worker } from 'node:worker_threads'
import { type ParseJob, ParserThread, type ThreadTimes } from './parser-thread.ts'
import type { Reading, ReadingArguments, ReadingResult } from './readings.ts'
import { startParser } from './start-parser.ts'

/** Whatever a message of this size holds, it is read in a moment: others may queue behind it. */
const SMALL_BYTES = 256 * 1024
/** So many are handed to a thread ahead, which then never waits for the main one. */
const JOBS_PER_THREAD = 16

interface PoolOptions extends ThreadTimes {
  readonly threads: number
  readonly start: () => Worker
}

const USUAL: PoolOptions = {
  // So that one hostile message never holds up all the others. More cost memory, and fetch no sooner.
  threads: 2,
  deadlineMs: 30_000,
  idleMs: 30_000,
  start: startParser
}

/**
 * Parses messages in threads, which come with the work and go after it: a hostile one can take many seconds, and
 * the main thread serves every account, menu and request.
 */
export class ParserPool {
  private readonly options: PoolOptions
  private readonly threads = new Set<ParserThread>()
  private readonly waiting: ParseJob[] = []

  constructor(options: Partial<PoolOptions> = {}) {
    this.options = { ...USUAL, ...options }
  }

  /**
   * Fails with `UnreadableMessage` for a message that breaks the parser or outlasts its deadline. A large source is
   * given away: it is empty afterwards.
   */
  read<Name extends Reading>(reading: Name, ...given: ReadingArguments<Name>): Promise<ReadingResult<Name>> {
    const [source, ...details] = given
    return new Promise((resolve, reject) => {
      this.waiting.push({
        order: { reading, source, details },
        large: source.byteLength > SMALL_BYTES,
        resolve,
        reject
      })
      this.handOut()
    })
  }

  private handOut(): void {
    for (let index = 0, job = this.waiting[0]; job; job = this.waiting[index]) {
      try {
        const thread = this.threadFor(job)
        if (!thread && !job.large) return
        if (!thread) {
          index++
          continue
        }
        thread.give(job)
      } catch (error) {
        job.reject(error)
      }
      this.waiting.splice(index, 1)
    }
  }

  private threadFor(job: ParseJob): ParserThread | undefined {
    const threads = [...this.threads].sort((a, b) => a.jobs.length - b.jobs.length)
    const forSmall = threads.filter(({ jobs }) => !jobs.some(({ large }) => large))
    // One thread is kept for the usual mail, however many large ones come at once.
    if (job.large && threads.length - forSmall.length >= Math.max(1, this.options.threads - 1)) return undefined
    const free = forSmall.find(({ jobs }) => jobs.length < (job.large ? 1 : JOBS_PER_THREAD))
    return free ?? (threads.length < this.options.threads ? this.addThread() : undefined)
  }

  private addThread(): ParserThread {
    const thread: ParserThread = new ParserThread(this.options.start(), this.options, {
      onRoom: () => this.handOut(),
      onEnd: (untouched) => {
        this.threads.delete(thread)
        this.waiting.unshift(...untouched)
        this.handOut()
      }
    })
    this.threads.add(thread)
    return thread
  }
}

/** All accounts share these threads. */
export const parsers = new ParserPool()
