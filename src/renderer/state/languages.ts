import { type SummaryLanguage, TARGET_LANGUAGES, type TargetLanguage } from '../../bridge/ai.ts'

export type { SummaryLanguage, TargetLanguage }
export { TARGET_LANGUAGES }

const TAGS: Readonly<Record<TargetLanguage, string>> = {
  English: 'en',
  'Simplified Chinese': 'zh-Hans',
  'Traditional Chinese': 'zh-Hant',
  Japanese: 'ja',
  Korean: 'ko',
  French: 'fr',
  German: 'de',
  Spanish: 'es'
}

const NATIVE_NAMES: Readonly<Record<TargetLanguage, string>> = {
  English: 'English',
  'Simplified Chinese': '简体中文',
  'Traditional Chinese': '繁體中文',
  Japanese: '日本語',
  Korean: '한국어',
  French: 'Français',
  German: 'Deutsch',
  Spanish: 'Español'
}

const LANGUAGE_BY_SUBTAG: ReadonlyMap<string, TargetLanguage> = new Map([
  ['en', 'English'],
  ['de', 'German'],
  ['fr', 'French'],
  ['es', 'Spanish'],
  ['ja', 'Japanese'],
  ['ko', 'Korean'],
  ['zh', 'Simplified Chinese']
])

const TRADITIONAL_CHINESE = /^zh-(?:hant|tw|hk|mo)(?:-|$)/i

/** Tags that name no single language. */
const NO_LANGUAGE: readonly string[] = ['', 'und', 'mul', 'zxx']

export function isTargetLanguage(value: unknown): value is TargetLanguage {
  return TARGET_LANGUAGES.some((language) => language === value)
}

export function systemLocales(): readonly string[] {
  if (navigator.languages?.length) return navigator.languages
  return navigator.language ? [navigator.language] : []
}

export function systemSummaryLanguage(locales: readonly string[] = systemLocales()): TargetLanguage {
  return locales.map(languageOfTag).find((language) => language !== undefined) ?? 'English'
}

/** The language that summaries are asked for. */
export function resolveSummaryLanguage(setting: 'system' | SummaryLanguage): SummaryLanguage {
  return setting === 'system' ? systemSummaryLanguage() : setting
}

/** The language that mail is translated into. */
export function translationLanguage(setting: 'system' | SummaryLanguage): TargetLanguage {
  return setting === 'system' || setting === 'auto' ? systemSummaryLanguage() : setting
}

export function sameLanguage(tag: string, language: TargetLanguage): boolean {
  return languageOfTag(tag) === language
}

export function needsTranslation(
  tag: string,
  language: TargetLanguage,
  [systemLocale = '']: readonly string[] = systemLocales()
): boolean {
  const subtag = primarySubtag(tag)
  if (NO_LANGUAGE.includes(subtag)) return false
  // Who speaks a language that nothing is translated into still reads it.
  if (languageOfTag(tag) === undefined && subtag === primarySubtag(systemLocale)) return false
  // A bare "zh" doesn't tell which script the mail is written in.
  if (subtag === 'zh' && !tag.includes('-') && language.endsWith('Chinese')) return false
  return !sameLanguage(tag, language)
}

export function languageTag(language: TargetLanguage): string {
  return TAGS[language]
}

/** What the language's own speakers call it. */
export function nativeName(language: TargetLanguage): string {
  return NATIVE_NAMES[language]
}

/** The English name of a language tag. */
export function languageName(tag: string): string {
  try {
    return new Intl.DisplayNames(['en'], { type: 'language' }).of(tag) ?? tag
  } catch {
    return tag
  }
}

function languageOfTag(tag: string): TargetLanguage | undefined {
  return TRADITIONAL_CHINESE.test(tag) ? 'Traditional Chinese' : LANGUAGE_BY_SUBTAG.get(primarySubtag(tag))
}

function primarySubtag(tag: string): string {
  return (tag.split('-', 1)[0] ?? '').toLowerCase()
}
