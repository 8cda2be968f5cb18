/**
 * Plays prepared answers to subscribers as if they arrived over time. A request id has at most one
 * timer in a shared map, and starting, finishing and cancelling all go through that map. Events
 * reach whoever is subscribed at that moment and aren't kept, so a listener has to subscribe
 * before the first tick.
 */
const STREAM_INTERVAL_MS = 28
const WORDS_IN_A_TICK = 2

interface TextEvent {
  readonly requestId: string
  readonly type: 'delta' | 'done'
  readonly text: string
}

/** The running answers of one kind, by the ids of their requests. */
export interface DemoStreams<Event> {
  /** Sends the text at about a model's pace, and then once more as a whole. */
  streamWords(requestId: string, text: string): void
  sendLater(event: Event, delayMs: number): void
  /** Nothing more comes for this request. */
  cancel(requestId: string): Promise<void>
  subscribe(listener: (event: Event | TextEvent) => void): () => void
}

export function createDemoStreams<Event extends { readonly requestId: string }>(): DemoStreams<Event> {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const listeners = new Set<(event: Event | TextEvent) => void>()
  const emit = (event: Event | TextEvent) => {
    // Goes over a copy, so that a listener added during an event doesn't receive that same event.
    for (const listener of [...listeners]) listener(event)
  }
  const stop = (requestId: string) => {
    clearInterval(timers.get(requestId))
    timers.delete(requestId)
  }
  const every = (requestId: string, ms: number, tick: () => void) => {
    stop(requestId)
    timers.set(requestId, setInterval(tick, ms))
  }
  return {
    streamWords(requestId, text) {
      // Each piece keeps the space after its word, so the pieces join up again; only leading space
      // is lost, and the done event has the full text. Five words take three ticks, with done in
      // the third.
      const words = Array.from(text.match(/\S+\s*/g) ?? [])
      every(requestId, STREAM_INTERVAL_MS, () => {
        const chunk = words.splice(0, WORDS_IN_A_TICK).join('')
        if (chunk !== '') emit({ requestId, type: 'delta', text: chunk })
        if (words.length > 0) return
        stop(requestId)
        emit({ requestId, type: 'done', text })
      })
    },
    sendLater: (event, delayMs) =>
      every(event.requestId, delayMs, () => {
        // Stopping first makes the interval fire just once, and lets a listener start a new timer
        // under the same id.
        stop(event.requestId)
        emit(event)
      }),
    cancel: async (requestId) => stop(requestId),
    subscribe(listener) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    }
  }
}
