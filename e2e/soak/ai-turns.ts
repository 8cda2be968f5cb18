import { createRandom, type Random, shuffled } from './random.ts'
import { type Step, step } from './turns.ts'

const ANYWHERE = [
  'check the inbox',
  'edit a reply',
  'edit a reply',
  'discard a reply',
  'add a calendar',
  'add a calendar',
  'rename a calendar',
  'remove a calendar'
] as const

/** Only at the desk is mail sent, labelled and asked about: its mail is the one that is judged. */
const DESK = [
  ...ANYWHERE,
  ...['send a reply', 'send a reply', 'ask about a mail', 'rebuild the labels', 'rebuild the labels']
] as const
const LAPTOP = [...ANYWHERE, 'edit a reply', 'be killed'] as const

/** How the AI service behaves for a turn. */
const MOODS = [
  ...['work', 'work', 'work', 'work', 'work', 'dawdle'],
  ...['fail', 'lose its answers', 'limit the rate', 'use up the quota', 'end the sessions']
] as const

export type AiDeed = (typeof DESK)[number] | (typeof LAPTOP)[number]
export type Mood = (typeof MOODS)[number]

/** What happens around the AI account during a turn. */
export interface AiTurn {
  readonly desk: Step<AiDeed>
  readonly laptop: Step<AiDeed>
  readonly service: Step<Mood>
}

/** Dealt like cards, so that even a short run has all of it. The seed alone decides. */
export function* aiTurnsOf(seed: number): Generator<AiTurn, never> {
  const random = createRandom(~seed)
  const [desk, laptop, service] = [deal(DESK, random), deal(LAPTOP, random), deal(MOODS, random)]
  for (;;) yield { desk: desk.next().value, laptop: laptop.next().value, service: service.next().value }
}

function* deal<Deed>(deck: readonly Deed[], random: Random): Generator<Step<Deed>, never> {
  for (;;) for (const deed of shuffled(deck, random)) yield step(deed, random)
}
