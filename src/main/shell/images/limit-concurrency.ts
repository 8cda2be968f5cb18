/** Runs a task as soon as it is its turn; a caller whose signal fires while it waits leaves the queue. */
export type LimitedRunner = <Result>(task: () => Promise<Result>, signal?: AbortSignal) => Promise<Result>

/** Lets at most `max` tasks run at once; the others wait in the order they came. */
export function limitConcurrency(max: number): LimitedRunner {
  const waiting = new Set<() => void>()
  let running = 0

  const turn = (signal?: AbortSignal): Promise<void> => {
    if (running < max) {
      running++
      return Promise.resolve()
    }
    return new Promise((resolve, reject) => {
      const start = () => {
        signal?.removeEventListener('abort', leave)
        resolve()
      }
      const leave = () => {
        waiting.delete(start)
        reject(signal?.reason)
      }
      waiting.add(start)
      signal?.addEventListener('abort', leave, { once: true })
    })
  }

  /** The place goes straight to the next in the queue, so that nobody can slip in between. */
  const passOn = () => {
    const [next] = waiting
    if (!next) {
      running--
      return
    }
    waiting.delete(next)
    next()
  }

  return async (task, signal) => {
    await turn(signal)
    try {
      signal?.throwIfAborted()
      return await task()
    } finally {
      passOn()
    }
  }
}
