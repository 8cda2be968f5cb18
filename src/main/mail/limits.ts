const MEBIBYTE = 1024 * 1024

/** The largest message that is downloaded for its files or inline images. */
export const MAX_ATTACHMENT_MESSAGE_BYTES = 60 * MEBIBYTE

/** What one sync, or one page of older mail, fetches at most. */
export const DEFAULT_SYNC_LIMITS = {
  byteBudget: 48 * MEBIBYTE,
  maxIncremental: 500
} as const

export interface SyncLimits {
  readonly byteBudget: number
  /** New messages that one sync looks at. */
  readonly maxIncremental: number
}

/** Larger messages are passed over by every sync. Encoded, the most files that one can send still fit. */
export const MAX_MESSAGE_BYTES = 40 * MEBIBYTE

export const DEFAULT_PAGE_SIZE = 50
export const MAX_PAGE_SIZE = 500
/** Cached messages whose flags one sync reads again on request. */
export const MAX_RECONCILED = 200
