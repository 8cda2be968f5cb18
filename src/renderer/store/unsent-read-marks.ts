import type { PelliwickDB } from './database.ts'

const KEY = 'unsentReadMarks'

/** By row: how often its mark has failed to reach the server. */
export type UnsentReadMarks = Map<string, number>

/** The mail that was read while its server couldn't be told. It is stored: a train ride outlasts a start. */
export async function unsentReadMarks({ prefs }: PelliwickDB): Promise<UnsentReadMarks> {
  const stored = (await prefs.get(KEY))?.value
  return stored instanceof Map ? new Map(stored) : new Map()
}

export async function changeUnsentReadMarks(
  database: PelliwickDB,
  change: (marks: UnsentReadMarks) => void
): Promise<void> {
  await database.transaction('rw', database.prefs, async () => {
    const marks = await unsentReadMarks(database)
    change(marks)
    if (marks.size > 0) await database.prefs.put({ key: KEY, value: marks })
    else await database.prefs.delete(KEY)
  })
}
