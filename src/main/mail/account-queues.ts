/** Runs an account's tasks strictly one after another; different accounts never wait for each other. */
export class AccountQueues {
  private readonly tails = new Map<string, Promise<void>>()
  private readonly waiting = new Map<string, number>()

  /** The caller gets its own task's outcome; a failure doesn't keep the next task from running. */
  enqueue<Result>(accountId: string, task: () => Promise<Result>): Promise<Result> {
    this.count(accountId, 1)
    const result = (this.tails.get(accountId) ?? Promise.resolve()).then(() => {
      this.count(accountId, -1)
      return task()
    })
    const tail = result.then(settled, settled).then(() => {
      if (this.tails.get(accountId) === tail) this.tails.delete(accountId)
    })
    this.tails.set(accountId, tail)
    return result
  }

  /** Whether a task waits for its turn. */
  hasWaiting(accountId: string): boolean {
    return this.waiting.has(accountId)
  }

  private count(accountId: string, change: number): void {
    const waiting = (this.waiting.get(accountId) ?? 0) + change
    if (waiting > 0) this.waiting.set(accountId, waiting)
    else this.waiting.delete(accountId)
  }
}

function settled(): void {}
