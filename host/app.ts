/*
 * Provides the part of Electron's app object that the program uses, inside a plain Node process.
 * Loading it already has effects: it settles the profile folder and creates it, listens for
 * signals and announces readiness shortly after. The functions live in one object and are copied
 * onto an event emitter, through which they send their events. A quit asks the listeners, ends the
 * open windows and then exits, starting a successor if a relaunch was asked for.
 */
import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { mkdirSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { App, GPUFeatureStatus, RelaunchOptions } from 'electron'
import { createInstanceLock } from './instance-lock.ts'

const root = resolve(import.meta.dirname, '..')
const manifest = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')) as {
  readonly productName: string
  readonly version: string
}

const commandLine = process.argv.slice(2)
const switches: string[] = []

/** The command line's and the application's own switches, for the window. */
export function chromiumSwitches(): readonly string[] {
  // Of the command line only the debugging port is passed on. The list is built at each call, so
  // it holds just the switches added until then.
  return [...commandLine.filter((each) => each.startsWith('--remote-debugging-port=')), ...switches]
}

const userData =
  commandLine.find((each) => each.startsWith('--user-data-dir='))?.slice('--user-data-dir='.length) ??
  join(configFolder(), manifest.productName)

function configFolder(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming')
  return process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config')
}

/**
 * Folders outside this table make getPath throw, so a new use of one needs an entry here.
 */
const PATHS: Readonly<Record<string, () => string>> = {
  userData: () => resolve(userData),
  temp: tmpdir,
  home: homedir,
  downloads: () => join(homedir(), 'Downloads')
}

/** The windows there are; each enters itself. A quit ends them. */
export const openWindows = new Set<{ ended(): Promise<void> }>()

/**
 * Set only after no listener has objected, so a quit that was prevented can be tried again, while
 * a second one during the shutdown does nothing.
 */
let quitting = false
/**
 * A relaunch is only noted here; the new process starts at exit, when the windows have ended in a
 * normal quit.
 */
let next: RelaunchOptions | null = null

type HostApp = Pick<
  App,
  | 'isPackaged'
  | 'name'
  | 'getVersion'
  | 'getName'
  | 'getLocale'
  | 'getAppPath'
  | 'getPath'
  | 'whenReady'
  | 'isReady'
  | 'quit'
  | 'exit'
  | 'relaunch'
  | 'requestSingleInstanceLock'
  | 'setDesktopName'
  | 'setAppUserModelId'
  | 'setAboutPanelOptions'
  | 'disableHardwareAcceleration'
  | 'getGPUFeatureStatus'
  | 'focus'
> & { readonly commandLine: Pick<App['commandLine'], 'appendSwitch'> }

const members: HostApp = {
  isPackaged: false,
  name: manifest.productName,
  getName: () => manifest.productName,
  getVersion: () => manifest.version,
  getLocale: () => Intl.DateTimeFormat().resolvedOptions().locale,
  getAppPath: () => root,
  getPath(name) {
    const path = PATHS[name]?.()
    if (path === undefined) throw new Error(`The host knows no '${name}' folder.`)
    return path
  },
  // The platform is ready a moment later, never while the application's first lines still run.
  whenReady: () => ready,
  isReady: () => isReady,
  requestSingleInstanceLock: () => createInstanceLock(members.getPath('userData'), () => app.emit('second-instance')),
  quit() {
    if (quitting) return
    let prevented = false
    // Listeners run before emit returns, so the answer is known on the next line. An objection
    // that comes later has no effect.
    app.emit('before-quit', { preventDefault: () => (prevented = true) })
    if (prevented) return
    quitting = true
    // With no windows open this goes straight on to the exit; otherwise the slowest window decides
    // when.
    void Promise.all([...openWindows].map((window) => window.ended())).then(() => members.exit(0))
  },
  exit(code) {
    app.emit('quit', {}, code ?? 0)
    if (next) {
      // Leaving out only the first argument keeps the script's path, so node main.ts --x starts
      // again as the same command.
      const { execPath = process.execPath, args = process.argv.slice(1) } = next
      // Detached, without shared streams and unreferenced, the new process can outlive this one.
      spawn(execPath, args, { detached: true, stdio: 'ignore' }).unref()
    }
    process.exit(code)
  },
  relaunch(options = {}) {
    next = options
  },
  setDesktopName() {},
  setAppUserModelId() {},
  setAboutPanelOptions() {},
  disableHardwareAcceleration() {
    switches.push('--disable-gpu')
  },
  // The host doesn't ask its window, so it answers as a machine without a graphics card does.
  getGPUFeatureStatus: () => ({ gpu_compositing: 'disabled_software' }) as GPUFeatureStatus,
  focus() {},
  commandLine: {
    appendSwitch(name, value) {
      // A name alone gives --name, and a value of 5 gives --name=5.
      switches.push(value === undefined ? `--${name}` : `--${name}=${value}`)
    }
  }
}

export const app = Object.assign(new EventEmitter(), members)

let isReady = false
const ready = new Promise<void>((resolve) => {
  setImmediate(() => {
    // Set before the event and the promise, so whoever is told by either finds isReady true.
    isReady = true
    app.emit('ready')
    resolve()
  })
})

mkdirSync(members.getPath('userData'), { recursive: true })
// Signals take the same way as a quit by the user, so listeners may still object and windows get
// their time to end.
process.on('SIGTERM', () => members.quit())
process.on('SIGINT', () => members.quit())
