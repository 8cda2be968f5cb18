/** Moves that the list shows already, while their notice with "Undo" is still to come. The latest stands last. */
const unannounced = new Set<object>()

/** Runs a move, which asks when its notice is due whether the user has taken it back by then. */
export async function withEarlyUndo<Result>(move: (isTakenBack: () => boolean) => Promise<Result>): Promise<Result> {
  const entry = {}
  unannounced.add(entry)
  try {
    return await move(() => !unannounced.delete(entry))
  } finally {
    unannounced.delete(entry)
  }
}

/** Takes back the latest of these moves as soon as that can be. Answers whether there was one. */
export function undoUnannounced(): boolean {
  const latest = [...unannounced].at(-1)
  return latest !== undefined && unannounced.delete(latest)
}
