/** Requests that one task makes at once. */
export const DOWNLOAD_CONCURRENCY = 4

/**
 * Does the task for each item, a few at a time, and answers in their order. A group is always waited for to its
 * end, so that nothing goes on behind a failure.
 */
export async function parallelMap<Item, Result>(
  items: readonly Item[],
  task: (item: Item) => Promise<Result>
): Promise<Result[]> {
  const results: Result[] = []
  for (let start = 0; start < items.length; start += DOWNLOAD_CONCURRENCY) {
    const group = await Promise.allSettled(items.slice(start, start + DOWNLOAD_CONCURRENCY).map(task))
    for (const outcome of group) {
      if (outcome.status === 'rejected') throw outcome.reason
      results.push(outcome.value)
    }
  }
  return results
}
