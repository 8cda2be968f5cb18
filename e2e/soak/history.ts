/** Where a message is and how it is marked. */
export interface Situation {
  /** Null when it was expunged. */
  readonly folder: string | null
  /** Its UIDVALIDITY and UID there; null when nobody has been told them. */
  readonly number: string | null
  /** The numbers that it no longer has. */
  readonly former: readonly string[]
  readonly seen: boolean
  readonly flagged: boolean
}

/** What someone did to a message. It took effect at some moment within its time, or not at all if it isn't certain. */
export interface Change {
  readonly from: number
  readonly until: number
  readonly certain: boolean
  readonly effect: (situation: Situation) => Situation
}

interface Course {
  readonly situation: Situation
  /** Which of the changes that are under way have taken effect. */
  readonly done: ReadonlySet<Change>
}

/**
 * All that can have become of a message. Changes that overlap may have taken effect in any order, so this tries
 * them all: at each change's end, those courses go on in which it has happened.
 */
export function possibleOutcomes(start: Situation, changes: readonly Change[]): Situation[] {
  const events = changes
    .flatMap((change) => [
      { at: change.from, change, ends: false },
      { at: change.until, change, ends: true }
    ])
    .sort((a, b) => a.at - b.at || Number(a.ends) - Number(b.ends))
  const open = new Set<Change>()
  let courses: readonly Course[] = [{ situation: start, done: new Set() }]
  for (const { change, ends } of events) {
    if (!ends) {
      open.add(change)
      continue
    }
    const continued = withAnyDone(courses, open).filter(({ done }) => !change.certain || done.has(change))
    open.delete(change)
    courses = distinct(
      continued.map(({ situation, done }) => ({ situation, done: done.difference(new Set([change])) }))
    )
  }
  return distinct(courses.map(({ situation }) => ({ situation, done: new Set<Change>() }))).map(
    ({ situation }) => situation
  )
}

/** The courses, and those in which some more of the open changes have happened. */
function withAnyDone(courses: readonly Course[], open: ReadonlySet<Change>): readonly Course[] {
  const all = [...courses]
  const known = new Set(all.map(keyOf))
  for (const { situation, done } of all) {
    for (const change of open.difference(done)) {
      const next = { situation: change.effect(situation), done: new Set([...done, change]) }
      if (known.has(keyOf(next))) continue
      known.add(keyOf(next))
      all.push(next)
    }
  }
  return all
}

function distinct(courses: readonly Course[]): readonly Course[] {
  return [...new Map(courses.map((course) => [keyOf(course), course])).values()]
}

const names = new WeakMap<Change, number>()
let named = 0

function keyOf({ situation, done }: Course): string {
  const numbers = [...done].map((change) => {
    const name = names.get(change) ?? ++named
    names.set(change, name)
    return name
  })
  return JSON.stringify([situation, numbers.sort()])
}

/** Whether the message has this number in this folder. */
function isAt(situation: Situation, folder: string, number: string): boolean {
  if (situation.folder !== folder || situation.former.includes(`${folder} ${number}`)) return false
  return situation.number === null || situation.number === number
}

export function flagging(folder: string, number: string, flags: Partial<Pick<Situation, 'seen' | 'flagged'>>) {
  return (situation: Situation): Situation =>
    isAt(situation, folder, number) ? { ...situation, number, ...flags } : situation
}

/** To null: it is expunged. */
export function moving(folder: string, number: string, target: string | null, newNumber: string | null = null) {
  return (situation: Situation): Situation =>
    isAt(situation, folder, number) && folder !== target
      ? { ...situation, folder: target, number: newNumber, former: [...situation.former, `${folder} ${number}`] }
      : situation
}

/** What becomes of a folder's messages; to null: they go with it. */
export function renaming(folder: string, name: string | null) {
  return (situation: Situation): Situation => (situation.folder === folder ? { ...situation, folder: name } : situation)
}
