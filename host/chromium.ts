import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type BrowserContext, chromium } from 'playwright-core'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge']
const MAC_APPS = ['Chromium', 'Google Chrome', 'Microsoft Edge']

/** The Chromium that is installed here, or null. `CHROMIUM` names one that stands elsewhere. */
export function findChromium(): string | null {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  const onPath = (process.env.PATH ?? '').split(delimiter).flatMap((folder) => NAMES.map((name) => join(folder, name)))
  const inApps = MAC_APPS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`)
  return [...onPath, ...inApps].find((path) => existsSync(path)) ?? null
}

interface LaunchOptions {
  readonly profile: string
  readonly headless: boolean
  readonly width: number
  readonly height: number
  readonly switches: readonly string[]
}

/** Opens a window of its own, with a lasting profile, on a blank page. */
export async function launchChromium(options: LaunchOptions): Promise<BrowserContext> {
  const executablePath = findChromium()
  if (!executablePath) throw new Error('No Chromium was found. Install one, or name it in CHROMIUM.')
  // Chromium refuses to start as root with its sandbox; everyone else keeps it.
  const isRoot = process.getuid?.() === 0
  return chromium.launchPersistentContext(options.profile, {
    executablePath,
    headless: options.headless,
    chromiumSandbox: !isRoot,
    // The defaults would fix these instead of following the system.
    viewport: null,
    colorScheme: null,
    reducedMotion: null,
    // Quitting is the application's business.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    args: [
      // The page must not run before its bridge is there, so the window begins elsewhere.
      `--app=${pathToFileURL(join(import.meta.dirname, 'blank.html')).href}`,
      `--window-size=${options.width},${options.height}`,
      // The page loads its module scripts from its own folder.
      '--allow-file-access-from-files',
      // Requests from sandboxed mail frames could not be answered otherwise.
      '--disable-features=IsolateSandboxedIframes,Translate',
      // Spares root the warning about it at the top of the page.
      ...(isRoot ? ['--test-type'] : []),
      ...options.switches
    ]
  })
}
