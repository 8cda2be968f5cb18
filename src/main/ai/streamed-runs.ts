import { friendlyMessage, logAiError } from './errors.ts'

/** What every streamed task sends, besides its own last event. */
export type RunEvent<Last> = { readonly requestId: string } & (
  | Last
  | { readonly type: 'delta'; readonly text: string }
  | { readonly type: 'error'; readonly message: string }
)

export interface Run {
  readonly signal: AbortSignal
  readonly onDelta: (text: string) => void
}

/** The runs of one streamed task, by the ids that the page has chosen for them. */
export class StreamedRuns {
  private readonly name: string
  private readonly running = new Map<string, AbortController>()

  /** The name, such as "draft", is for the log. */
  constructor(name: string) {
    this.name = name
  }

  /**
   * Emits the work's pieces and then exactly one last event, its result or its failure. A run that was cancelled
   * or replaced, or whose `emit` has thrown, emits nothing more. Never rejects.
   */
  async start<Last extends object>(
    requestId: string,
    emit: (event: RunEvent<Last>) => void,
    work: (run: Run) => Promise<Last>
  ): Promise<void> {
    this.cancel(requestId)
    const controller = new AbortController()
    const { signal } = controller
    const deliver = (event: RunEvent<Last>) => {
      try {
        if (!signal.aborted) emit(event)
      } catch (error) {
        logAiError(`${this.name} event delivery failed`, error)
        controller.abort()
      }
    }

    this.running.set(requestId, controller)
    try {
      const last = await work({ signal, onDelta: (text) => deliver({ requestId, type: 'delta', text }) })
      deliver({ requestId, ...last })
    } catch (error) {
      if (!signal.aborted) logAiError(`${this.name} failed`, error)
      deliver({ requestId, type: 'error', message: friendlyMessage(error) })
    } finally {
      if (this.running.get(requestId) === controller) this.running.delete(requestId)
    }
  }

  cancel(requestId: string): void {
    this.running.get(requestId)?.abort()
  }

  cancelAll(): void {
    for (const controller of this.running.values()) controller.abort()
  }
}
