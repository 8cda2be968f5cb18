import { MAX_CALENDAR_ID_LENGTH } from '../../shared/calendar/subscriptions.ts'
import { DEFAULT_PANE_WIDTHS, type PaneWidths, sanitizePaneWidths } from '../kit/pane-widths.ts'
import { isTargetLanguage, type TargetLanguage } from './languages.ts'

export const PREFS_VERSION = 2
export const COMPOSER_MIN_HEIGHT = 350
const MAX_HIDDEN_CALENDARS = 100

/** "system" follows the computer, "auto" the language of each mail. */
export type SummaryLanguageSetting = 'system' | 'auto' | TargetLanguage

export interface Prefs {
  readonly version: number
  readonly summaryLanguage: SummaryLanguageSetting
  readonly loadRemoteImages: boolean
  readonly autoDigest: boolean
  readonly listLayout: 'list' | 'card'
  readonly sidebarCollapsed: boolean
  readonly paneWidths: PaneWidths
  readonly notifyNewMail: boolean
  /** Null until the user has resized the composer. */
  readonly composerHeight: number | null
  readonly hiddenCalendars: readonly string[]
}

export const DEFAULT_PREFS: Prefs = {
  version: PREFS_VERSION,
  summaryLanguage: 'system',
  loadRemoteImages: true,
  autoDigest: true,
  listLayout: 'list',
  sidebarCollapsed: true,
  paneWidths: DEFAULT_PANE_WIDTHS,
  notifyNewMail: true,
  composerHeight: null,
  hiddenCalendars: []
}

export function isSummaryLanguageSetting(value: unknown): value is SummaryLanguageSetting {
  return value === 'system' || value === 'auto' || isTargetLanguage(value)
}

type StoredPrefs = Readonly<Record<string, unknown>>

/** A stored record, whatever it holds, as the present version writes it. */
export function migratePrefs(value: unknown): StoredPrefs {
  const stored = (typeof value === 'object' && value !== null ? value : {}) as StoredPrefs
  const { version = 1, summaryLanguage } = stored
  if (typeof version === 'number' && version >= PREFS_VERSION) return stored
  return {
    ...stored,
    version: PREFS_VERSION,
    // Version 1 said "auto" where it meant the computer's language.
    ...(summaryLanguage === 'auto' && { summaryLanguage: 'system' })
  }
}

/** The preferences to use. Fields of a later version stay in the record. */
export function readPrefs(value: unknown, desktopOs?: string): Prefs {
  const stored = migratePrefs(value)
  const prefs = { ...DEFAULT_PREFS, ...(desktopOs === 'darwin' && { sidebarCollapsed: false }), ...stored } as Prefs
  return {
    ...prefs,
    paneWidths: sanitizePaneWidths(stored.paneWidths),
    composerHeight: readComposerHeight(stored.composerHeight),
    hiddenCalendars: readHiddenCalendars(stored.hiddenCalendars),
    summaryLanguage: isSummaryLanguageSetting(prefs.summaryLanguage) ? prefs.summaryLanguage : 'system'
  }
}

function readComposerHeight(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? Math.max(COMPOSER_MIN_HEIGHT, Math.round(value)) : null
}

export function readHiddenCalendars(value: unknown): readonly string[] {
  if (!Array.isArray(value)) return []
  const ids = value.filter(
    (id): id is string => typeof id === 'string' && id.length >= 1 && id.length <= MAX_CALENDAR_ID_LENGTH
  )
  return [...new Set(ids)].slice(0, MAX_HIDDEN_CALENDARS)
}
