import type { UpdateStatus } from '../../bridge/system.ts'
import { parseApiUrl } from '../../shared/api-url.ts'

export type UnavailableReason = Extract<UpdateStatus, { readonly phase: 'unavailable' }>['reason']

/** Where newer versions are announced, or why there is no such place. */
export type UpdateFeed = { readonly url: string } | { readonly url: null; readonly reason: UnavailableReason }

type Environment = Readonly<Record<string, string | undefined>>

/** The installers carry the same address. */
export const DEFAULT_UPDATE_URL = 'https://updates.pelliwick.example/desktop'

/** An address from the environment goes before the build's own, and that before the maker's. */
export function resolveUpdateUrl(environment: Environment, packaged: boolean, builtIn: string): UpdateFeed {
  if (!packaged) return { url: null, reason: 'development' }
  const given = environment.PELLIWICK_UPDATE_URL?.trim()
  if (given) return checkedFeed(given, 'PELLIWICK_UPDATE_URL')
  if (builtIn.trim()) return checkedFeed(builtIn.trim(), 'built-in update URL')
  return { url: DEFAULT_UPDATE_URL }
}

/** Why this build can't replace itself, or null when it can. */
export function detectUpdateSupport(
  packaged: boolean,
  platform: NodeJS.Platform,
  environment: Environment,
  feed: UpdateFeed
): UnavailableReason | null {
  if (!packaged) return 'development'
  if (platform === 'win32' && environment.PORTABLE_EXECUTABLE_DIR) return 'portable'
  if (platform === 'linux' && !environment.APPIMAGE) return 'package-format'
  return feed.url === null ? feed.reason : null
}

/** What comes from a feed is run: only https, or this very computer, will do. */
function checkedFeed(address: string, source: string): UpdateFeed {
  const url = parseApiUrl(address)
  if (url !== null) return { url }
  console.warn(`[updater] ${source} must be an https URL (or http on localhost); automatic updates are off`)
  return { url: null, reason: 'unconfigured' }
}
