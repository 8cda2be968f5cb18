/** A message that its folder has and that hasn't come yet. */
export interface MissingMail {
  /** Its UID, or its Gmail id. */
  readonly id: string
  /** When it was first asked for in vain. */
  readonly since: number
  /** When to ask again; absent once it is given up. */
  readonly askAt?: number
  /** It is new mail, of which the user is told when it comes. */
  readonly isNews: boolean
}

interface FolderCheckpoint {
  readonly accountId: string
  readonly folder: string
  readonly uidValidity: number
  readonly highestUid: number
  /** The server has no older mail left. */
  readonly olderExhausted?: boolean
  readonly lastSyncAt: number
  readonly missing?: readonly MissingMail[]
}

export interface ImapCheckpoint extends FolderCheckpoint {
  readonly mailTransport?: never
  /** Older mail is asked for below this; absent means below the lowest cached UID. */
  readonly oldestUid?: number
  /** The highest UID of the last page whose flags were read again; the next page starts above it. */
  readonly flagScanUid?: number
  /** Up to here a repair fetches mail again, which is no news to the user. */
  readonly repairThroughUid?: number
}

/** Its UIDs are 0. The cursors are Gmail's own and go back as they came. */
export interface GmailCheckpoint extends FolderCheckpoint {
  readonly mailTransport: 'gmail-api'
  readonly gmailHistoryId?: string
  /** Counts how often the listing of older mail began anew; absent is 0. */
  readonly gmailGeneration?: number
  readonly gmailPageToken?: string
  /** The last message of the page whose labels were read again. */
  readonly gmailFlagScanId?: string
  /** When that was. */
  readonly gmailScannedAt?: number
  /** Messages of which the history has told in vain, or whose move has failed: their labels are to be read again. */
  readonly gmailRecheckIds?: readonly string[]
}

/** How far the copy of one folder has come. */
export type SyncState = ImapCheckpoint | GmailCheckpoint

export function isGmailCheckpoint(state: SyncState): state is GmailCheckpoint {
  return state.mailTransport === 'gmail-api'
}

export function withRechecks(checkpoint: GmailCheckpoint, gmailMessageIds: readonly string[]): GmailCheckpoint {
  if (gmailMessageIds.length === 0) return checkpoint
  return { ...checkpoint, gmailRecheckIds: [...new Set([...(checkpoint.gmailRecheckIds ?? []), ...gmailMessageIds])] }
}
