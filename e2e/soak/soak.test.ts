import { expect, onTestFinished, test } from 'vitest'
import { startDovecot } from '../servers/dovecot.ts'
import { soak } from './soak.ts'

// `npm run soak` sets these for longer runs. This short one has every kind of misfortune in it.
const { SOAK_SEED = '148230', SOAK_TURNS = '14', SOAK_MINUTES } = process.env

const MINUTE_MS = 60_000

test(
  'mail and the AI account come through another client, lost connections, a failing service and kills unharmed',
  async () => {
    const lines: string[] = []
    const log = (line: string) => {
      lines.push(line)
      if (process.env.SOAK_SEED) console.log(line)
    }
    log(`Seed ${SOAK_SEED}`)
    const end = Date.now() + Number(SOAK_MINUTES) * MINUTE_MS
    const goesOn = (turns: number) => (SOAK_MINUTES ? Date.now() < end : turns < Number(SOAK_TURNS))
    // One of its own, since it is restarted.
    const dovecot = await startDovecot()
    onTestFinished(dovecot.stop)
    const faults = await soak(dovecot, { seed: Number(SOAK_SEED), goesOn, log })
    expect(faults, lines.join('\n')).toEqual([])
  },
  (Number(SOAK_MINUTES ?? 0) + 12) * MINUTE_MS
)
