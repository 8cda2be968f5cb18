import type { PinnedAddress } from './check-host.ts'

/** What every request for an image asks for. */
export const IMAGE_ACCEPT = 'image/avif,image/webp,image/apng,image/*;q=0.9'

/** A server's answer as soon as its head is there. */
export interface ImageAnswer {
  /** 0 when there is none. */
  readonly status: number
  readonly location?: string
  readonly contentType: string
  readonly body: AsyncIterable<Uint8Array>
  /** Ends the transfer. */
  readonly discard: () => void
}

export type ImageSender = (target: URL, pinned: PinnedAddress | null, signal: AbortSignal) => Promise<ImageAnswer>
