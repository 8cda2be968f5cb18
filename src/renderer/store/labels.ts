import type { SmartLabel } from '../../shared/insight.ts'
import type { PelliwickDB } from './database.ts'

const STATE_KEY = 'smart-labels-initialization-v1'
const DISCOVERIES_KEY = 'smart-labels-discoveries'

/** Who changed the labels last: the user or a discovery. */
type SmartLabelState = { readonly customized: true } | Discovery

export interface Discovery {
  readonly generatedAt: number
  readonly sampleSize: number
  /** There were labels before. */
  readonly rebuilt?: true
}

export function saveSmartLabel(database: PelliwickDB, label: SmartLabel): Promise<void> {
  return customize(database, () => database.labels.put(label))
}

/** Changes these fields of the label as it is stored now. One that has gone doesn't come back. */
export function editSmartLabel(
  database: PelliwickDB,
  id: string,
  fields: Partial<Omit<SmartLabel, 'id'>>
): Promise<void> {
  return customize(database, () => database.labels.update(id, fields))
}

/** Its id stays on the mail, where it names nothing. */
export function deleteSmartLabel(database: PelliwickDB, id: string): Promise<void> {
  return customize(database, () => database.labels.delete(id))
}

/** Those that are there stay as the user has made them. */
export function addMissingLabels(database: PelliwickDB, labels: readonly SmartLabel[]): Promise<void> {
  return customize(database, async () => {
    const known = await database.labels.toCollection().primaryKeys()
    await database.labels.bulkAdd(labels.filter(({ id }) => !known.includes(id)))
  })
}

/** Differs as soon as the labels were changed. */
export function labelsSignature(database: PelliwickDB): Promise<string> {
  const { labels, prefs } = database
  return database.transaction('r', labels, prefs, async () =>
    JSON.stringify([await prefs.get(STATE_KEY), await labels.toArray()])
  )
}

/** How many discoveries there have been. Each hands out the same ids anew, so an id has its meaning only until the next. */
export async function discoveryCount({ prefs }: PelliwickDB): Promise<number> {
  const count = (await prefs.get(DISCOVERIES_KEY))?.value
  return typeof count === 'number' ? count : 0
}

/** Runs in the caller's transaction. */
export async function noteDiscovery(database: PelliwickDB, discovery: Discovery): Promise<void> {
  await setState(database, discovery)
  await database.prefs.put({ key: DISCOVERIES_KEY, value: (await discoveryCount(database)) + 1 })
}

function customize(database: PelliwickDB, change: () => Promise<unknown>): Promise<void> {
  return database.transaction('rw', database.labels, database.prefs, async () => {
    await setState(database, { customized: true })
    await change()
  })
}

function setState({ prefs }: PelliwickDB, value: SmartLabelState): Promise<string> {
  return prefs.put({ key: STATE_KEY, value })
}
