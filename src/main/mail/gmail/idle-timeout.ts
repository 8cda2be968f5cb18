/** Aborts when nothing has happened for a while, however long the whole may take. */
export class IdleTimeout {
  private readonly controller = new AbortController()
  private readonly timer: NodeJS.Timeout
  private readonly onTouch: (() => void) | undefined

  constructor(timeoutMs: number, onTouch?: () => void) {
    this.onTouch = onTouch
    this.timer = setTimeout(() => this.controller.abort(), timeoutMs)
  }

  get signal(): AbortSignal {
    return this.controller.signal
  }

  /** Something has happened: the time starts again. */
  readonly touch = (): void => {
    if (!this.signal.aborted) this.timer.refresh()
    this.onTouch?.()
  }

  stop(): void {
    clearTimeout(this.timer)
  }
}
