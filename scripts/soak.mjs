// npm run soak: the program lives through a bad time while another client changes its mail, for 10 minutes with a
// new seed, or `npm run soak -- --seed 7 --minutes 60`. `--seed 7 --turns 80` repeats a run as far as that turn.
import { spawnSync } from 'node:child_process'
import { parseArgs } from 'node:util'
import { buildIfChanged, installPackages, projectNode } from './prepare.mjs'
import { requirePrograms, serverEnvironment } from './programs.mjs'
import { root } from './step.mjs'

const { values } = parseArgs({
  options: { seed: { type: 'string' }, minutes: { type: 'string' }, turns: { type: 'string' } }
})
const seed = values.seed ?? String(Math.floor(Math.random() * 1e6))
const length = values.turns ? { SOAK_TURNS: values.turns } : { SOAK_MINUTES: values.minutes ?? '10' }

await installPackages()
await requirePrograms(['chromium', 'dovecot', 'openssl'])
await buildIfChanged()

const run = (...args) => {
  const env = { ...serverEnvironment(), ...length, SOAK_SEED: seed }
  return spawnSync(projectNode(), args, { cwd: root, stdio: 'inherit', env }).status ?? 1
}
const test = ['node_modules/vitest/vitest.mjs', 'run', 'e2e/soak/soak.test.ts', '--disable-console-intercept']
const status = run('e2e/servers/create-certificates.ts') || run(...test)
console.log(status === 0 ? `ok: seed ${seed}` : `FAILED: repeat it with npm run soak -- --seed ${seed}`)
process.exit(status)
