/** What the user did while the answer was on its way. Asked inside the merge's transaction. */
export interface MergeOptions {
  /** Whether the row's flags were changed here since the request, so that the answer's are out of date. */
  readonly hasPendingFlags?: (id: string) => boolean
  /** Whether the row was moved out of this folder since the request. */
  readonly movedAway?: (id: string) => boolean
}

export const never = () => false

export interface SyncMergeOptions extends MergeOptions {
  /** The last message of the page whose labels the request asked for; the next page starts after it. */
  readonly gmailFlagScanId?: string
}
