let running = 0

/** Whether anything is being synced. Work that can wait keeps out of its way. */
export function isSyncBusy(): boolean {
  return running > 0
}

export async function countAsSync<Result>(task: () => Promise<Result>): Promise<Result> {
  running++
  try {
    return await task()
  } finally {
    running--
  }
}
