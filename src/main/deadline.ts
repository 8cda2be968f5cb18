/** A time limit that aborts what was given its signal. */
export class Deadline {
  private readonly controller = new AbortController()
  private readonly timer: NodeJS.Timeout

  constructor(ms: number) {
    this.timer = setTimeout(() => this.controller.abort(), ms)
  }

  get signal(): AbortSignal {
    return this.controller.signal
  }

  get expired(): boolean {
    return this.signal.aborted
  }

  /** Stops the clock. A deadline that has passed stays expired. */
  disarm(): void {
    clearTimeout(this.timer)
  }
}
