// npm start: installs what is missing, builds what changed, and opens the window.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { constants } from 'node:os'
import { join } from 'node:path'
import { buildIfChanged, electronProgram, installPackages, projectNode } from './prepare.mjs'
import { requirePrograms } from './programs.mjs'
import { root } from './step.mjs'

const USER_NAMESPACES_RESTRICTED = '/proc/sys/kernel/apparmor_restrict_unprivileged_userns'

await installPackages()
await buildIfChanged()

const hasDisplay =
  process.platform !== 'linux' ||
  Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY) ||
  process.env.PELLIWICK_HEADLESS === '1'

// A clone keeps away from the mail of an installed Pelliwick, and runs beside it: the lock goes with the folder.
const given = process.argv.slice(2)
const hasFolder = given.some((each) => each.startsWith('--user-data-dir='))
const args = hasFolder ? given : [`--user-data-dir=${join(root, '.user-data')}`, ...given]

if (!hasDisplay) {
  console.log('There is no display here, so no window can open. The demo runs in any browser instead:')
  run(projectNode(), ['scripts/demo.mjs'])
} else {
  const electron = await electronProgram()
  if (electron) {
    run(electron, [...sandboxSwitches(), '.', ...args])
  } else {
    console.log('The window is a Chromium one instead.')
    await requirePrograms(['chromium'])
    run(projectNode(), ['host/start.ts', ...args])
  }
}

/** An installer sets the sandbox up as root; an Electron that npm has fetched has only user namespaces for it. */
function sandboxSwitches() {
  if (process.platform !== 'linux') return []
  const obstacle = sandboxObstacle()
  if (!obstacle) return []
  console.log(`${obstacle}, so this development run starts without Electron’s sandbox.`)
  return ['--no-sandbox']
}

function sandboxObstacle() {
  if (process.getuid() === 0) return 'You are root'
  const restricted =
    existsSync(USER_NAMESPACES_RESTRICTED) && readFileSync(USER_NAMESPACES_RESTRICTED, 'utf8').trim() === '1'
  // Without the program nothing is known, and the sandbox stays.
  const { error, status } = spawnSync('unshare', ['-Ur', 'true'])
  return restricted || (!error && status !== 0) ? 'This system allows no user namespaces' : null
}

function run(program, programArgs) {
  const child = spawn(program, programArgs, { cwd: root, stdio: 'inherit' })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal))
  child.on('exit', (code, signal) => {
    if (signal && !child.killed) console.error(`Pelliwick was ended by ${signal}.`)
    process.exit(code ?? 128 + constants.signals[signal])
  })
}
