const QUOTA_UNITS_PER_MINUTE = 4500
const QUOTA_WINDOW_MS = 60_000

const LIST_UNITS: ReadonlyMap<string, number> = new Map([
  ['/profile', 1],
  ['/labels', 1],
  ['/history', 2],
  ['/messages', 5],
  ['/messages/send', 100],
  ['/messages/batchModify', 50]
])

/** Reading one message, its labels or its source. */
export const READ_UNITS = 20

/**
 * The less urgent a piece of work, the more of the minute's quota it leaves free: a star, a move or new mail then
 * never waits for what a long download has used up.
 */
export const KEEP_FREE = {
  newMail: 200,
  /** A folder's first listing, and older mail that the user has asked for. */
  listing: 400,
  /** Mail that came into a folder by its labels, and labels that are read again. */
  catchingUp: 1000,
  /** Older mail that nobody waits for doesn't even begin with less. */
  idle: 2000
} as const

/** What Google counts for a request. */
export function quotaUnits(path: string): number {
  const [bare = ''] = path.split('?', 1)
  return LIST_UNITS.get(bare) ?? READ_UNITS
}

/** What one account may still ask for within a minute, whatever it does at the same time. */
export class GmailQuota {
  private reservations: readonly { readonly at: number; readonly units: number }[] = []

  /**
   * Takes the units and answers 0, or takes nothing and answers how long to wait before asking again. Nothing
   * may wait between the check and the entry, or requests side by side would overspend.
   */
  reserve(units: number, now: number): number {
    const delay = this.delayFor(units, now)
    if (delay === 0) this.take(units, now)
    return delay
  }

  /** Takes the units, free or not: Google allows a third more than our budget. */
  take(units: number, now: number): void {
    this.reservations = [...this.reservations, { at: now, units }]
  }

  /** How long it takes until so many units are free. */
  delayFor(units: number, now: number): number {
    this.reservations = this.reservations.filter(({ at }) => at > now - QUOTA_WINDOW_MS)
    let excess = units - QUOTA_UNITS_PER_MINUTE
    for (const reservation of this.reservations) excess += reservation.units
    let delay = 0
    for (const reservation of this.reservations) {
      if (excess <= 0) break
      excess -= reservation.units
      delay = reservation.at + QUOTA_WINDOW_MS - now
    }
    return delay
  }
}
