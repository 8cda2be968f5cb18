import type { PelliwickDB } from './database.ts'

/**
 * Mail that was read, starred or answered, or no longer is, and whose server has yet to be told. It is stored: a train
 * ride outlasts a start. An answered one is known by its account and Message-ID, as it may move, the others by their row.
 */
type MarkKind = 'unsentReadMarks' | 'unsentStars' | 'unsentAnsweredMarks'

/** How often each has failed to reach the server. The key begins with the account's id and a colon. */
export type UnsentMarks = Map<string, number>

export async function unsentMarks({ prefs }: PelliwickDB, kind: MarkKind): Promise<UnsentMarks> {
  const stored = (await prefs.get(kind))?.value
  return stored instanceof Map ? new Map(stored) : new Map()
}

export async function changeUnsentMarks(
  database: PelliwickDB,
  kind: MarkKind,
  change: (marks: UnsentMarks) => void
): Promise<void> {
  await database.transaction('rw', database.prefs, async () => {
    const marks = await unsentMarks(database, kind)
    change(marks)
    if (marks.size > 0) await database.prefs.put({ key: kind, value: marks })
    else await database.prefs.delete(kind)
  })
}
