/** Runs an account's tasks strictly one after another; different accounts never wait for each other. */
export class AccountQueues {
  private readonly tails = new Map<string, Promise<void>>()

  /** The caller gets its own task's outcome; a failure doesn't keep the next task from running. */
  enqueue<Result>(accountId: string, task: () => Promise<Result>): Promise<Result> {
    const result = (this.tails.get(accountId) ?? Promise.resolve()).then(task)
    const tail = result.then(settled, settled).then(() => {
      if (this.tails.get(accountId) === tail) this.tails.delete(accountId)
    })
    this.tails.set(accountId, tail)
    return result
  }
}

function settled(): void {}
