// What a fresh clone needs before anything else can run. Plain JavaScript for whatever Node is installed.
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root, step, vitalStep } from './step.mjs'

const BUNDLED_NODE = join(root, 'node_modules', 'node', 'bin', process.platform === 'win32' ? 'node.exe' : 'node')

/** Installs the packages when the lock file has changed since. */
export async function installPackages() {
  const lock = join(root, 'package-lock.json')
  const stamp = join(root, 'node_modules', '.installed')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === readFileSync(lock, 'utf8')) return
  if (!isInstalledByHand(lock)) {
    await vitalStep('Installing packages', 'npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
      shell: process.platform === 'win32'
    })
  }
  writeFileSync(stamp, readFileSync(lock, 'utf8'))
}

/** Whether npm's own record of its last install shows what the lock file asks for. */
function isInstalledByHand(lock) {
  const record = join(root, 'node_modules', '.package-lock.json')
  // The project's Node comes by an install script, which may have been switched off.
  if (!existsSync(record) || !existsSync(BUNDLED_NODE)) return false
  const [wanted, installed] = [lock, record].map((file) => JSON.parse(readFileSync(file, 'utf8')).packages)
  return Object.entries(wanted).every(([path, { version, optional }]) =>
    installed[path] ? installed[path].version === version : path === '' || optional
  )
}

/** The Node that the project brings along; everything runs on it. */
export function projectNode() {
  return existsSync(BUNDLED_NODE) ? BUNDLED_NODE : process.execPath
}

/** Electron's program, fetched when it isn't there yet, or null where the network doesn't allow that. */
export async function electronProgram() {
  const folder = join(root, 'node_modules', 'electron')
  if (!process.env.ELECTRON_OVERRIDE_DIST_PATH && !existsSync(join(folder, 'path.txt'))) {
    // Asking the package for its path would fetch it as well, in silence.
    const { ok, output } = await step('Fetching Electron (about 100 MB)', projectNode(), [join(folder, 'install.js')])
    if (!ok) {
      console.log(`Electron’s program could not be fetched here (${output.split('\n', 1)[0]}).`)
      return null
    }
  }
  const { stdout } = spawnSync(projectNode(), ['-p', "require('electron')"], { cwd: root, encoding: 'utf8' })
  const program = stdout.trim().split('\n').at(-1) ?? ''
  return existsSync(program) ? program : null
}

/** Builds the program unless dist/ is newer than everything it is made of. */
export async function buildIfChanged() {
  const stamp = join(root, 'dist', '.built')
  const sources = ['src', 'data', 'package.json', 'package-lock.json', 'vite.config.ts', 'scripts/build.ts']
  if (existsSync(stamp) && newest(sources.map((path) => join(root, path))) < statSync(stamp).mtimeMs) return
  await vitalStep('Building', projectNode(), ['scripts/build.ts'])
  writeFileSync(stamp, '')
}

function newest(paths) {
  const times = paths.map((path) => {
    if (!existsSync(path)) return 0
    const stats = statSync(path)
    return stats.isDirectory()
      ? Math.max(stats.mtimeMs, newest(readdirSync(path).map((name) => join(path, name))))
      : stats.mtimeMs
  })
  return Math.max(0, ...times)
}
