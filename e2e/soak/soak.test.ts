import { expect, inject, test } from 'vitest'
import { soak } from './soak.ts'

// `npm run soak` sets these for longer runs.
const seed = Number(process.env.SOAK_SEED ?? 13)
const minutes = Number(process.env.SOAK_MINUTES ?? 0)
const turns = Number(process.env.SOAK_TURNS ?? 20)

const MINUTE_MS = 60_000

test(
  'mail comes through another client, lost connections and kills unharmed',
  async () => {
    const lines: string[] = []
    const end = Date.now() + minutes * MINUTE_MS
    const log = (line: string) => {
      lines.push(line)
      if (process.env.SOAK_SEED) console.log(line)
    }
    log(`Seed ${seed}`)
    const goesOn = (taken: number) => (minutes > 0 ? Date.now() < end : taken < turns)
    const faults = await soak(inject('dovecot'), { seed, goesOn, log })
    expect(faults, lines.join('\n')).toEqual([])
  },
  (minutes + 5) * MINUTE_MS
)
