// npm run bench: the program with a mailbox of 50,000 mails, beside what the libraries underneath reach alone.
// `npm run bench -- 5000` takes a smaller one.
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { buildIfChanged, installPackages, installSystemPackages, projectNode, root } from './prepare.mjs'

installPackages()
if (!installSystemPackages(['chromium', 'dovecot-imapd', 'openssl'])) process.exit(1)
buildIfChanged()

const run = (program, ...args) => {
  const authority = join(root, 'node_modules/.cache/test-certificates/authority.pem')
  const { status } = spawnSync(projectNode(), [program, ...args], {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, NODE_EXTRA_CA_CERTS: authority }
  })
  if (status !== 0) process.exit(status ?? 1)
}
run('e2e/servers/create-certificates.ts')
run('bench/bench.ts', ...process.argv.slice(2))
