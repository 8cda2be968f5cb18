// npm start: installs what is missing, builds what changed, and opens the window.
import { spawn } from 'node:child_process'
import { constants } from 'node:os'
import { join } from 'node:path'
import { buildIfChanged, electronProgram, installPackages, projectNode } from './prepare.mjs'
import { requirePrograms } from './programs.mjs'
import { sandboxSwitches } from './sandbox.mjs'
import { root } from './step.mjs'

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

function run(program, programArgs) {
  const child = spawn(program, programArgs, { cwd: root, stdio: 'inherit' })
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal))
  child.on('exit', (code, signal) => {
    if (signal && !child.killed) console.error(`Pelliwick was ended by ${signal}.`)
    process.exit(code ?? 128 + constants.signals[signal])
  })
}
