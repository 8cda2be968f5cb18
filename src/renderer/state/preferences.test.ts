import { expect, test } from 'vitest'
import { needsTranslation, systemSummaryLanguage } from './languages.ts'
import { DEFAULT_PREFS, readPrefs } from './preferences.ts'

test('a missing record gives the defaults of the system', () => {
  expect(readPrefs(undefined)).toEqual(DEFAULT_PREFS)
  expect(readPrefs(null, 'darwin').sidebarCollapsed).toBe(false)
})

test('a record of the first version is brought up to date, one of a later version keeps what it has', () => {
  expect(readPrefs({ summaryLanguage: 'auto' })).toMatchObject({ version: 2, summaryLanguage: 'system' })
  expect(readPrefs({ version: 3, summaryLanguage: 'auto', later: 1 })).toMatchObject({
    version: 3,
    summaryLanguage: 'auto',
    later: 1
  })
})

test('damaged values fall back one by one', () => {
  const prefs = readPrefs({
    version: 2,
    summaryLanguage: 'Klingon',
    paneWidths: { sidebar: 100, list: 'wide' },
    composerHeight: 200.4,
    hiddenCalendars: ['a', '', 7, 'a', 'b']
  })
  expect(prefs).toMatchObject({
    summaryLanguage: 'system',
    paneWidths: { sidebar: 200, list: 360, todo: 400 },
    composerHeight: 350,
    hiddenCalendars: ['a', 'b']
  })
})

test.each([
  [['pt-BR', 'de-AT'], 'German'],
  [['pt-BR'], 'English'],
  [['zh-Hant-HK'], 'Traditional Chinese'],
  [['zh-CN'], 'Simplified Chinese']
])('%j speaks %s', (locales, language) => {
  expect(systemSummaryLanguage(locales)).toBe(language)
})

test.each([
  ['zh', 'Traditional Chinese', 'zh-TW', false],
  ['zh-TW', 'Simplified Chinese', 'zh-CN', true],
  ['und', 'English', 'en-US', false],
  ['en-GB', 'English', 'en-US', false],
  ['pt', 'English', 'en-US', true],
  ['it', 'English', 'it-IT', false],
  ['en', 'German', 'en-US', true]
] as const)('%s into %s on a system in %s: %s', (tag, language, locale, needed) => {
  expect(needsTranslation(tag, language, [locale])).toBe(needed)
})
