// The system's programs that the tests and the Chromium window need.
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { projectNode } from './prepare.mjs'
import { root, step } from './step.mjs'

/** Servers stand in folders that only root has in its PATH. */
const PATH = [process.env.PATH, '/usr/local/sbin', '/usr/sbin', '/sbin', '/opt/homebrew/sbin'].join(delimiter)

/** Each program's package on Debian. */
const PACKAGES = { chromium: 'chromium', dovecot: 'dovecot-imapd', openssl: 'openssl', ip: 'iproute2' }

const FONT_PACKAGES = ['fonts-inter', 'fonts-noto-cjk', 'fonts-noto-color-emoji']
const LOCK_PATIENCE_S = 600

const canInstall = process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')

/** Root on Debian or Ubuntu gets what is missing installed; everyone else is told what it is, and the script ends. */
export async function requirePrograms(programs, { fonts = false } = {}) {
  let missing = programs.filter((program) => !isThere(program))
  if (canInstall) {
    const wished = fonts ? FONT_PACKAGES.filter((name) => !isInstalled(name)) : []
    await install([...missing.map((program) => PACKAGES[program]), ...wished])
    missing = missing.filter((program) => !isThere(program))
  }
  if (missing.length === 0) return
  const packages = missing.map((program) => PACKAGES[program]).join(' ')
  console.error(`Missing: ${missing.join(', ')}. On Debian or Ubuntu: sudo apt-get install ${packages}`)
  process.exit(1)
}

/** Where the test servers are found, and their certificates believed. */
export function serverEnvironment() {
  const authority = join(root, 'node_modules/.cache/test-certificates/authority.pem')
  return { ...process.env, PATH, ...(existsSync(authority) && { NODE_EXTRA_CA_CERTS: authority }) }
}

function isThere(program) {
  // The host knows Chromium's many names. It is written for the project's own Node, which strips its types.
  if (program === 'chromium') return spawnSync(projectNode(), ['host/find-chromium.ts'], { cwd: root }).status === 0
  const file = process.platform === 'win32' ? `${program}.exe` : program
  return PATH.split(delimiter).some((folder) => existsSync(join(folder, file)))
}

function isInstalled(name) {
  const { status, stdout } = spawnSync('dpkg', ['-s', name], { encoding: 'utf8' })
  return status === 0 && stdout.includes('Status: install ok installed')
}

async function install(packages) {
  if (packages.length === 0) return
  // Without fresh lists the old ones may do.
  await apt('Reading the system’s package lists', ['update'])
  const args = ['install', '-y', '--no-install-recommends', ...packages]
  const { ok, output } = await apt(`Installing ${packages.join(' ')}`, args)
  if (!ok) console.error(output)
}

/** A fresh machine often runs an apt of its own. The option waits for dpkg's lock, but not for that of lists or archives. */
async function apt(title, args) {
  const env = { ...process.env, PATH, DEBIAN_FRONTEND: 'noninteractive', LC_ALL: 'C' }
  const end = Date.now() + LOCK_PATIENCE_S * 1000
  for (;;) {
    const result = await step(title, 'apt-get', ['-qq', '-o', `DPkg::Lock::Timeout=${LOCK_PATIENCE_S}`, ...args], {
      env
    })
    if (result.ok || !result.output.includes('Could not get lock') || Date.now() > end) return result
    console.log('Another apt is running.')
    await sleep(3000)
  }
}
