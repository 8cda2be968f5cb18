/*
 * Keeps the settings for drafted replies as one record in the prefs table, together with the
 * counters for the account sync. Reads pass through readStoredSettings, which turns whatever is
 * stored into valid settings. Both the user's changes and those of the sync are written by
 * storeReplySettings, but saveReplySettings also counts an edit and announces the change.
 */
import { type ReplyDraftRequest, TARGET_LANGUAGES } from '../../../bridge/ai.ts'
import type { SyncedRecord } from '../../../shared/account-sync.ts'
import { MAX_REPLY_INSTRUCTIONS_CHARS } from '../../../shared/ai-limits.ts'
import { REPLY_LENGTHS, REPLY_TONES } from '../../../shared/reply-options.ts'
import { db } from '../../store/database.ts'
import { useLiveQuery } from '../../store/use-live-query.ts'
import { fieldsOf, oneOf, textUpTo, timestamp, wholeNumber } from '../stored-values.ts'
import { announceReplyQueueChange } from './reply-changes.ts'

const SETTINGS_KEY = 'reply-drafts'
const REPLY_SCOPES = ['needed', 'all'] as const

export interface ReplyDraftSettings extends Pick<ReplyDraftRequest, 'tone' | 'length' | 'language' | 'instructions'> {
  /** Whether replies are drafted unasked, as mail arrives. */
  readonly enabled: boolean
  /** "all" includes mail where a reply is only polite. */
  readonly scope: (typeof REPLY_SCOPES)[number]
}

/**
 * autoSince belongs to this device: a change passed to storeReplySettings can't set it, and it is
 * worked out there.
 */
export interface StoredReplySettings extends SyncedRecord {
  readonly settings: ReplyDraftSettings
  /** When this device learned that drafting is on. Earlier mail gets a draft only on request. */
  readonly autoSince: number | null
}

export const DEFAULT_REPLY_DRAFT_SETTINGS: ReplyDraftSettings = {
  enabled: false,
  scope: 'needed',
  tone: 'auto',
  length: 'short',
  language: 'auto',
  instructions: ''
}

/** Nothing before they are read. */
export function useReplySettings(): ReplyDraftSettings | undefined {
  return useLiveQuery('reply settings', loadReplySettings)?.settings
}

export async function loadReplySettings(): Promise<StoredReplySettings> {
  return readStoredSettings((await db.prefs.get(SETTINGS_KEY))?.value)
}

/** The user's change. */
export async function saveReplySettings(
  patch: Partial<ReplyDraftSettings>,
  now = Date.now()
): Promise<ReplyDraftSettings> {
  // The patch is merged inside the transaction with what is stored at that moment, so two quick
  // changes to different fields both survive. The merged result is read like stored data, so an
  // invalid value in it falls back to its default.
  const saved = await storeReplySettings(
    ({ settings, version, edits }) => ({
      settings: readReplyDraftSettings({ ...settings, ...patch }),
      version,
      edits: edits + 1
    }),
    now
  )
  // Comes after the write has finished, so that a listener who loads the settings finds the new
  // ones.
  announceReplyQueueChange()
  return saved
}

/** Tells nobody: for the account sync. */
export function storeReplySettings(
  change: (previous: StoredReplySettings) => Omit<StoredReplySettings, 'autoSince'>,
  now = Date.now()
): Promise<ReplyDraftSettings> {
  return db.transaction('rw', db.prefs, async () => {
    const previous = await loadReplySettings()
    const { settings, version, edits } = change(previous)
    // Switched on at 1000, it stays 1000 through later changes. Switching off clears it, and
    // switching on again at 5000 gives 5000, so mail from the pause isn't counted as new.
    const autoSince = settings.enabled ? (previous.autoSince ?? now) : null
    await db.prefs.put({ key: SETTINGS_KEY, value: { settings, version, edits, autoSince } })
    return settings
  })
}

export function hasDefaultReplySettings(settings: ReplyDraftSettings): boolean {
  const fields = Object.keys(DEFAULT_REPLY_DRAFT_SETTINGS) as (keyof ReplyDraftSettings)[]
  // Comparing with === is enough while each setting is a boolean or a string; a list or an object
  // would need more.
  return fields.every((field) => settings[field] === DEFAULT_REPLY_DRAFT_SETTINGS[field])
}

export function readReplyDraftSettings(value: unknown): ReplyDraftSettings {
  // Takes any value and judges each field by itself, so one bad field doesn't cost the user the
  // others. Drafting is on for exactly `true`, not for 1 or "true".
  const { enabled, scope, tone, length, language, instructions } = fieldsOf(value)
  const defaults = DEFAULT_REPLY_DRAFT_SETTINGS
  return {
    enabled: enabled === true,
    scope: oneOf(scope, REPLY_SCOPES, defaults.scope),
    tone: oneOf(tone, REPLY_TONES, defaults.tone),
    length: oneOf(length, REPLY_LENGTHS, defaults.length),
    language: oneOf(language, TARGET_LANGUAGES, defaults.language),
    instructions: textUpTo(instructions, MAX_REPLY_INSTRUCTIONS_CHARS)
  }
}

/**
 * With drafting on but no readable time, autoSince becomes 0, not null. The `??` in
 * storeReplySettings keeps that 0, so a later change doesn't move it to the present.
 */
function readStoredSettings(value: unknown): StoredReplySettings {
  const stored = fieldsOf(value)
  const settings = readReplyDraftSettings(stored.settings)
  return {
    settings,
    version: wholeNumber(stored.version),
    edits: wholeNumber(stored.edits),
    autoSince: settings.enabled ? (timestamp(stored.autoSince) ?? 0) : null
  }
}
