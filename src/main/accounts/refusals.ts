const PAUSE_MS = 15 * 60_000

/**
 * The passwords, tokens or grants that were refused a short while ago. They aren't tried again: after a few failed
 * sign-ins, servers shut out the address that they came from, with everyone behind it.
 */
export class Refusals {
  private readonly now: () => number
  private readonly byAccount = new Map<string, { readonly secret: string; readonly at: number }>()

  constructor(now: () => number) {
    this.now = now
  }

  note(accountId: string, secret: string): void {
    this.byAccount.set(accountId, { secret, at: this.now() })
  }

  has(accountId: string, secret: string): boolean {
    const refusal = this.byAccount.get(accountId)
    // A clock that was set back must not make the pause longer.
    return refusal?.secret === secret && Math.abs(this.now() - refusal.at) < PAUSE_MS
  }

  forget(accountId: string): void {
    this.byAccount.delete(accountId)
  }
}
