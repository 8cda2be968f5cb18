import { Readable } from 'node:stream'

/** Small enough that even a very slow line takes one every few seconds. */
const PIECE_BYTES = 16 * 1024

export interface TransferLimits {
  /** How long nothing may move before the message's end. */
  readonly idleMs: number
  /** How long the answer to the whole message may take: servers scan large mail first. */
  readonly answerMs: number
}

/** Follows one message over its line: whether it moves, and whether the server may have all of it. */
export class TransferWatch {
  /** The client has read the message to its end. Only the server's answer tells from now on what became of it. */
  handedOver = false
  private readonly controller = new AbortController()
  private readonly limits: TransferLimits
  private readonly onProgress: (() => void) | undefined
  private timer: NodeJS.Timeout | undefined

  constructor(limits: TransferLimits, onProgress?: () => void) {
    this.limits = limits
    this.onProgress = onProgress
    this.moved()
  }

  /** Fires when nothing has moved for too long. */
  get signal(): AbortSignal {
    return this.controller.signal
  }

  readonly moved = (): void => {
    this.stop()
    const limit = this.handedOver ? this.limits.answerMs : this.limits.idleMs
    this.timer = setTimeout(() => this.controller.abort(), limit).unref()
    this.onProgress?.()
  }

  /** The message, each piece read only when the one before it has left. */
  follow(message: Readable): Readable {
    return Readable.from(this.piecesOf(message), { objectMode: false, highWaterMark: PIECE_BYTES })
  }

  stop(): void {
    clearTimeout(this.timer)
  }

  private async *piecesOf(message: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
    for await (const chunk of message) {
      for (let start = 0; start < chunk.byteLength; start += PIECE_BYTES) {
        yield chunk.subarray(start, start + PIECE_BYTES)
        this.moved()
      }
    }
    this.handedOver = true
    this.moved()
  }
}
