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

/** What Google counts for a request. Reading one message costs as much as moving it to the trash. */
export function quotaUnits(path: string): number {
  const [bare = ''] = path.split('?', 1)
  return LIST_UNITS.get(bare) ?? (/\/(?:modify|untrash)$/.test(bare) ? 5 : 20)
}

/** What one account may still ask for within a minute, whatever it does at the same time. */
export class GmailQuota {
  private reservations: readonly { readonly at: number; readonly units: number }[] = []
  private cooldownUntil = 0

  /**
   * Takes the units and answers 0, or takes nothing and answers how long to wait before asking again. Nothing
   * may wait between the check and the entry, or requests side by side would overspend.
   */
  reserve(units: number, now: number): number {
    this.reservations = this.reservations.filter(({ at }) => at > now - QUOTA_WINDOW_MS)
    let excess = units - QUOTA_UNITS_PER_MINUTE
    for (const reservation of this.reservations) excess += reservation.units
    let delay = Math.max(0, this.cooldownUntil - now)
    for (const reservation of this.reservations) {
      if (excess <= 0) break
      excess -= reservation.units
      delay = Math.max(delay, reservation.at + QUOTA_WINDOW_MS - now)
    }
    if (delay === 0) this.reservations = [...this.reservations, { at: now, units }]
    return delay
  }

  /** Google has had enough: nothing more for a while. */
  coolDown(now: number): void {
    this.cooldownUntil = Math.max(this.cooldownUntil, now + QUOTA_WINDOW_MS)
  }
}
