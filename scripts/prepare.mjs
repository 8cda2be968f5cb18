// What a fresh clone needs before anything else can run. Plain JavaScript for whatever Node is installed.
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

export const root = resolve(import.meta.dirname ?? new URL('.', import.meta.url).pathname, '..')

/** Installs the packages when the lock file has changed since. */
export function installPackages() {
  const lock = join(root, 'package-lock.json')
  const stamp = join(root, 'node_modules', '.installed')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === readFileSync(lock, 'utf8')) return
  console.log('Installing packages …')
  const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32'
  })
  if (status !== 0) process.exit(status ?? 1)
  writeFileSync(stamp, readFileSync(lock, 'utf8'))
}

/** The Node that the project brings along; everything runs on it. */
export function projectNode() {
  const bundled = join(root, 'node_modules', 'node', 'bin', process.platform === 'win32' ? 'node.exe' : 'node')
  return existsSync(bundled) ? bundled : process.execPath
}

/** Installs Debian's packages as root; everyone else is told which are missing. */
export function installSystemPackages(needed) {
  if (process.platform !== 'linux') return true
  const missing = needed.filter((name) => !isInstalled(name))
  if (missing.length === 0) return true
  const canInstall = process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')
  if (!canInstall) {
    console.error(`Missing: ${missing.join(' ')}. On Debian or Ubuntu: sudo apt-get install ${missing.join(' ')}`)
    return false
  }
  console.log(`Installing ${missing.join(' ')} …`)
  const quiet = { stdio: ['ignore', 'ignore', 'inherit'], env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  execFileSync('apt-get', ['update', '-qq'], quiet)
  execFileSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], quiet)
  return true
}

function isInstalled(name) {
  const { status, stdout } = spawnSync('dpkg', ['-s', name], { encoding: 'utf8' })
  return status === 0 && stdout.includes('Status: install ok installed')
}

/** Electron's program, fetched when it isn't there yet, or null where the network doesn't allow that. */
export function electronProgram() {
  const { stdout } = spawnSync(projectNode(), ['-p', "require('electron')"], { cwd: root, encoding: 'utf8' })
  const program = stdout.trim().split('\n').at(-1) ?? ''
  return program !== '' && existsSync(program) ? program : null
}

/** Builds the program unless dist/ is newer than everything it is made of. */
export function buildIfChanged() {
  const stamp = join(root, 'dist', '.built')
  const sources = ['src', 'data', 'package.json', 'package-lock.json', 'vite.config.ts', 'scripts/build.ts']
  if (existsSync(stamp) && newest(sources.map((path) => join(root, path))) < statSync(stamp).mtimeMs) return
  console.log('Building …')
  const { status } = spawnSync(projectNode(), ['scripts/build.ts'], { cwd: root, stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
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
