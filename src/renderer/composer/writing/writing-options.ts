/*
 * Holds the writing styles and languages that the menus offer, each as an id to store and a label
 * to show. The languages are built once, when the module loads, from the app's own list of ids.
 */
import type { SummaryLanguage, WritingStyle } from '../../../bridge/ai.ts'
import { TARGET_LANGUAGES as LANGUAGE_IDS, nativeName, type TargetLanguage } from '../../state/languages.ts'

interface StyleChoice {
  readonly id: WritingStyle
  readonly label: string
  readonly hint: string
}

/** In the order in which they are offered. */
export const STYLES: readonly StyleChoice[] = [
  { id: 'friendly', label: 'Friendly', hint: 'Warm and approachable' },
  { id: 'professional', label: 'Professional', hint: 'Clear and polished' },
  { id: 'concise', label: 'Concise', hint: 'Short and to the point' },
  { id: 'formal', label: 'Formal', hint: 'Respectful and traditional' },
  { id: 'casual', label: 'Casual', hint: 'Relaxed, like a chat' }
]

/**
 * The default Id takes in 'auto'; TARGET_LANGUAGES narrows it to the languages that can be named
 * as a target.
 */
interface LanguageChoice<Id extends SummaryLanguage = SummaryLanguage> {
  readonly id: Id
  readonly label: string
}

/** Each language under its own name. */
export const TARGET_LANGUAGES: readonly LanguageChoice<TargetLanguage>[] = LANGUAGE_IDS.map((id) => ({
  id,
  label: nativeName(id)
}))

/**
 * 'auto' is added only here, so TARGET_LANGUAGES stays usable where one definite language has to
 * be picked.
 */
export const LANGUAGES: readonly LanguageChoice[] = [{ id: 'auto', label: 'Match the email' }, ...TARGET_LANGUAGES]
