// npm start: installs what is missing, builds what changed, and opens the window.
import { spawn, spawnSync } from 'node:child_process'
import {
  buildIfChanged,
  electronProgram,
  installPackages,
  installSystemPackages,
  projectNode,
  root
} from './prepare.mjs'

installPackages()
buildIfChanged()

const hasDisplay =
  process.platform !== 'linux' ||
  Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY) ||
  process.env.PELLIWICK_HEADLESS === '1'

if (!hasDisplay) {
  console.log('There is no display here, so no window can open. The demo runs in any browser instead:')
  run(projectNode(), ['scripts/demo.mjs'])
} else {
  const electron = electronProgram()
  if (electron) {
    const sandbox = process.platform === 'linux' && process.getuid?.() === 0 ? ['--no-sandbox'] : []
    run(electron, [...sandbox, '.', ...process.argv.slice(2)])
  } else if (findWindow()) {
    console.log('Electron’s program could not be fetched here, so the window is a Chromium one.')
    run(projectNode(), ['host/start.ts', ...process.argv.slice(2)])
  }
}

function findWindow() {
  // The host is written for the project's own Node, which strips its types.
  const find = () => spawnSync(projectNode(), ['host/find-chromium.ts'], { cwd: root }).status === 0
  if (find()) return true
  if (process.platform === 'linux' && process.getuid?.() === 0) return installSystemPackages(['chromium']) && find()
  console.error(
    'Install Chromium or Google Chrome to get a window (on Debian or Ubuntu: sudo apt-get install chromium).'
  )
  process.exitCode = 1
  return false
}

function run(program, args) {
  const child = spawn(program, args, { cwd: root, stdio: 'inherit' })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal))
  child.on('exit', (code) => process.exit(code ?? 0))
}
