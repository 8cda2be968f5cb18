/*
 * Holds the fixed choices for AI writing, styles and languages, each pairing the id that a request
 * carries with the words shown to the user.
 */
import type { DraftRequest, SummaryLanguage } from '../../bridge/ai.ts'
import type { TargetLanguage } from '../state/languages.ts'

export interface WritingStyle {
  /**
   * Taken from the request's own type, so a style that the bridge doesn't know fails to compile.
   */
  readonly id: DraftRequest['style']
  readonly label: string
  readonly hint: string
}

/** In the order in which they are offered. */
export const STYLES: readonly WritingStyle[] = [
  { id: 'friendly', label: 'Friendly', hint: 'Warm and approachable' },
  { id: 'professional', label: 'Professional', hint: 'Clear and polished' },
  { id: 'concise', label: 'Concise', hint: 'Short and to the point' },
  { id: 'formal', label: 'Formal', hint: 'Respectful and traditional' },
  { id: 'casual', label: 'Casual', hint: 'Relaxed, like a chat' }
]

interface LanguageChoice<Id extends SummaryLanguage = SummaryLanguage> {
  readonly id: Id
  readonly label: string
}

/** Each language under its own name. */
export const TARGET_LANGUAGES: readonly LanguageChoice<TargetLanguage>[] = [
  { id: 'English', label: 'English' },
  { id: 'Simplified Chinese', label: '简体中文' },
  { id: 'Traditional Chinese', label: '繁體中文' },
  { id: 'Japanese', label: '日本語' },
  { id: 'Korean', label: '한국어' },
  { id: 'French', label: 'Français' },
  { id: 'German', label: 'Deutsch' },
  { id: 'Spanish', label: 'Español' }
]

/**
 * `auto` comes first and is missing from `TARGET_LANGUAGES`, where a definite language is needed.
 * The spread makes a language added there appear here too.
 */
export const LANGUAGES: readonly LanguageChoice[] = [{ id: 'auto', label: 'Match the email' }, ...TARGET_LANGUAGES]
