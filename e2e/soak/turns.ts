import { createRandom, type Random, weighted } from './random.ts'

/** What another client of the mailbox does, and how often. */
const OTHERS = {
  deliver: 10,
  flag: 6,
  answer: 3,
  move: 5,
  expunge: 5,
  'mark as deleted': 2,
  'archive half the inbox': 0.7,
  'create a folder': 1,
  'rename a folder': 1.5,
  'recreate a folder': 1.5,
  'delete a folder': 0.7,
  'deliver a huge mail': 0.2
} as const

/** What the user does in the window. */
const USERS = {
  'open a folder': 6,
  refresh: 4,
  star: 5,
  read: 3,
  unread: 3,
  archive: 4,
  trash: 3,
  'report as spam': 1,
  move: 5,
  'archive several': 4,
  'star several': 2,
  undo: 3,
  pin: 2,
  snooze: 2,
  'look at older mail': 3
} as const

/** What breaks. */
const FAULTS = {
  'cut the connections': 6,
  'cut them in the middle of an answer': 6,
  'be offline': 2,
  'let the line go silent': 1.5,
  'restart the server': 1.5,
  'withhold new mail': 2,
  'kill the page': 2,
  'kill the program': 2,
  'quit the program': 1,
  'wake up from sleep': 1
} as const

export type OtherDeed = keyof typeof OTHERS
export type UserDeed = keyof typeof USERS
export type Fault = keyof typeof FAULTS

/** A deed, with the numbers from 0 to below 1 that choose what it is done to among what is there then. */
export interface Step<Deed> {
  readonly deed: Deed
  readonly which: readonly [number, number, number]
  /** How long it waits within its turn. */
  readonly delayMs: number
}

/** What happens at the same time. */
export interface Turn {
  readonly others: readonly Step<OtherDeed>[]
  readonly user: readonly Step<UserDeed>[]
  readonly fault?: Step<Fault>
}

const MAX_DELAY_MS = 300
const FAULT_PROBABILITY = 0.3
/** How often mail is taken just before the program moves it, which it does when the time for an undo is over. */
const RIVALRY_PROBABILITY = 0.06
const UNDO_MS = 5000

/** Turn after turn without end; the seed alone decides them. */
export function* turnsOf(seed: number): Generator<Turn, never> {
  const random = createRandom(seed)
  for (;;) {
    if (random() < RIVALRY_PROBABILITY) {
      const late = { ...step('expunge' as const, random), delayMs: UNDO_MS - MAX_DELAY_MS * (1 + random()) }
      const [, ...which] = late.which
      yield { user: [step('archive several', random)], others: [{ ...late, which: [0, ...which] }] }
      continue
    }
    const others = Array.from({ length: Math.floor(random() * 3) }, () => step(weighted(OTHERS, random), random))
    const user = Array.from({ length: 1 + Math.floor(random() * 2) }, () => step(weighted(USERS, random), random))
    const fault = step(weighted(FAULTS, random), random)
    if (random() >= FAULT_PROBABILITY) yield { others, user }
    // The line goes silent while nobody uses it.
    else yield { others, user: fault.deed === 'let the line go silent' ? [] : user, fault }
  }
}

export function step<Deed>(deed: Deed, random: Random): Step<Deed> {
  return { deed, which: [random(), random(), random()], delayMs: Math.floor(random() * MAX_DELAY_MS) }
}
