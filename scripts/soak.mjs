// npm run soak: the program lives through a bad time while another client changes its mail, for 10 minutes with a
// new seed, or `npm run soak -- --seed 7 --minutes 60`. `--seed 7 --turns 80` repeats a run as far as that turn.
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { buildIfChanged, installPackages, installSystemPackages, projectNode, root } from './prepare.mjs'

const { values } = parseArgs({
  options: { seed: { type: 'string' }, minutes: { type: 'string' }, turns: { type: 'string' } }
})
const seed = values.seed ?? String(Math.floor(Math.random() * 1e6))
const length = values.turns ? { SOAK_TURNS: values.turns } : { SOAK_MINUTES: values.minutes ?? '10' }

installPackages()
if (!installSystemPackages(['chromium', 'dovecot-imapd', 'openssl'])) process.exit(1)
buildIfChanged()

const env = {
  ...process.env,
  ...length,
  SOAK_SEED: seed,
  NODE_EXTRA_CA_CERTS: join(root, 'node_modules/.cache/test-certificates/authority.pem')
}
const run = (...args) => spawnSync(projectNode(), args, { cwd: root, stdio: 'inherit', env }).status ?? 1
const test = ['node_modules/vitest/vitest.mjs', 'run', 'e2e/soak/soak.test.ts', '--disable-console-intercept']
const status = run('e2e/servers/create-certificates.ts') || run(...test)
console.log(status === 0 ? `ok: seed ${seed}` : `FAILED: repeat it with npm run soak -- --seed ${seed}`)
process.exit(status)
