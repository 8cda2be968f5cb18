import { EventEmitter } from 'node:events'
import type { SendingState } from '../../../bridge/mail.ts'

/** `trouble`: a message has not reached everyone, and its writer has to see that. */
export type SendsOutcome = 'done' | 'trouble' | 'stalled' | 'cancelled'

/**
 * Knows whether mail is on its way, for whoever would end the program: from the press on Send until the page has
 * put the draft away, and in any case as long as a server is being talked to.
 */
export class SendsUnderWay {
  private readonly events = new EventEmitter<{ moved: []; ended: [outcome: SendsOutcome] }>()
  private readonly drafts = new Set<string>()
  private deliveries = 0

  get busy(): boolean {
    return this.deliveries > 0 || this.drafts.size > 0
  }

  /** The delivery is to call `onProgress` whenever something moves on its line. */
  async during<Result>(deliver: (onProgress: () => void) => Promise<Result>): Promise<Result> {
    this.deliveries++
    try {
      return await deliver(() => this.events.emit('moved'))
    } catch (error) {
      this.events.emit('ended', 'trouble')
      throw error
    } finally {
      this.deliveries--
      this.changed()
    }
  }

  noteDraft(draftId: string, state: SendingState): void {
    if (state === 'begun') this.drafts.add(draftId)
    else this.drafts.delete(draftId)
    if (state === 'trouble') this.events.emit('ended', 'trouble')
    this.changed()
  }

  /** The page has died or was loaded anew, and will tell no more of its drafts. */
  forgetDrafts(): void {
    this.drafts.clear()
    this.changed()
  }

  /** What comes of all that is on its way. Without `stallMs` it waits however long nothing moves. */
  outcome(signal: AbortSignal, stallMs?: number): Promise<SendsOutcome> {
    const { promise, resolve } = Promise.withResolvers<SendsOutcome>()
    const stall = stallMs === undefined ? undefined : setTimeout(resolve, stallMs, 'stalled')
    const moved = () => stall?.refresh()
    this.events.on('moved', moved).on('ended', resolve)
    signal.addEventListener('abort', () => resolve('cancelled'))
    if (!this.busy) resolve('done')
    return promise.finally(() => {
      clearTimeout(stall)
      this.events.off('moved', moved).off('ended', resolve)
    })
  }

  private changed(): void {
    if (this.busy) this.events.emit('moved')
    else this.events.emit('ended', 'done')
  }
}
