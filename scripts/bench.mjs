// npm run bench: the program with mailboxes of 50,000 and 200,000 mails, beside what the libraries underneath reach alone.
// `npm run bench -- 5000` takes smaller ones, `npm run bench -- 50000 0` only the first.
import { spawnSync } from 'node:child_process'
import { buildIfChanged, installPackages, projectNode } from './prepare.mjs'
import { requirePrograms, serverEnvironment } from './programs.mjs'
import { root } from './step.mjs'

await installPackages()
await requirePrograms(['chromium', 'dovecot', 'openssl'])
await buildIfChanged()

const run = (program, ...args) => {
  const { status } = spawnSync(projectNode(), [program, ...args], {
    cwd: root,
    stdio: 'inherit',
    env: serverEnvironment()
  })
  if (status !== 0) process.exit(status ?? 1)
}
run('e2e/servers/create-certificates.ts')
run('bench/bench.ts', ...process.argv.slice(2))
