import { beforeEach, expect, test, vi } from 'vitest'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { splitForTranslation, translationSource } from './translation-source.ts'
import { progressText, showOriginal, translateMessage, useTranslations } from './translations.ts'

const OWN_KEY = { provider: 'openai', baseUrl: 'https://ai.test', model: 'small', keyHint: '1234' } as const

beforeEach(() => {
  provideDemoBridge(createDemoBridge)
  useTranslations.setState({ byMail: new Map(), shown: new Set() })
  useUi.setState({ toasts: [] })
  useApp.getState().setAi({ signedIn: false, ownKey: OWN_KEY })
  vi.restoreAllMocks()
})

const translator = () =>
  vi
    .spyOn(getBridge().ai, 'translate')
    .mockImplementation(async ({ text }) => ({ text: text.slice(0, 5).toUpperCase() }))

const mail = (paragraphs: number, id = 'mail') => ({
  id,
  text: Array.from({ length: paragraphs }, (_, index) => `part${index + 1} ${'x'.repeat(2900)}`).join('\n\n')
})

const translation = (id = 'mail') => useTranslations.getState().byMail.get(id)
const toasts = () => useUi.getState().toasts.map(({ message }) => message)

test.each([
  ['a blank line near the end', `${'a'.repeat(20_000)}\n\n${'b'.repeat(25_000)}`, 20_000],
  ['one too early', `${'a'.repeat(10_000)}\n\n${'b'.repeat(35_000)}`, 30_000],
  ['a character of two units at the end', `${'a'.repeat(29_999)}😀${'b'.repeat(100)}`, 29_999]
])('a long text is cut at %s', (_name, text, length) => {
  expect(translationSource({ text })).toEqual({ text: text.slice(0, length), truncated: true })
})

test('the text is read from wherever it is', () => {
  expect(translationSource({ text: ' ', html: '<p>Hello</p><img>' }).text).toBe('Hello')
  expect(translationSource({ text: '<html><p>Hello</p></html>', html: '<p>Shown</p>' }).text).toBe('Shown')
})

test.each([
  ['paragraphs together', 'aa\n\n\nbb\n\ncccccccc', ['aa\n\nbb', 'cccccccc']],
  ['at sentences', 'One. Two. Three', ['One. Two.', 'Three']],
  ['at sentences without blanks', '一二三。四五六。七八九十', ['一二三。四五六。', '七八九十']],
  ['at white space', 'aaaa bbbb cccc', ['aaaa bbbb', 'cccc']],
  ['anywhere', 'abcdefghijklm', ['abcdefghij', 'klm']],
  ['never inside a character', 'abcdefghi😀jk', ['abcdefghi', '😀jk']],
  ['nothing', ' \n\n ', []]
])('split %s', (_name, text, chunks) => {
  expect(splitForTranslation(text, 10)).toEqual(chunks)
})

test('a failed translation goes on where it stopped', async () => {
  const translate = translator()
  translate.mockImplementationOnce(async () => ({ text: 'PART1' }))
  translate.mockImplementationOnce(async () => ({ text: 'PART2' }))
  translate.mockRejectedValueOnce(new Error('No connection.'))
  await translateMessage(mail(5), 'German')
  expect(translation()).toMatchObject({ status: 'failed', parts: ['PART1', 'PART2'], total: 5 })
  expect(progressText(translation() as never)).toBe('Translation to German stopped after 2 of 5 parts.')
  expect(toasts()).toEqual(['No connection.'])

  await translateMessage(mail(5), 'German')
  expect(translation()?.parts).toEqual(['PART1', 'PART2', 'PART3', 'PART4', 'PART5'])
  expect(translate).toHaveBeenCalledTimes(6)
  expect(progressText(translation() as never)).toBe('Translated to German.')

  showOriginal('mail')
  expect(useTranslations.getState().shown.has('mail')).toBe(false)
  await translateMessage(mail(5), 'German')
  expect(useTranslations.getState().shown.has('mail')).toBe(true)
  expect(translate).toHaveBeenCalledTimes(6)
})

test('a newer run for another language takes over', async () => {
  let answer = (_text: string) => {}
  vi.spyOn(getBridge().ai, 'translate').mockImplementationOnce(
    () => new Promise((resolve) => (answer = (text) => resolve({ text })))
  )
  const german = translateMessage(mail(1), 'German')
  translator()
  await translateMessage(mail(1), 'French')
  answer('TEIL')
  await german
  expect(translation()).toMatchObject({ language: 'French', parts: ['PART1'], status: 'done' })
})

test('a code that only the subject tells of stays here, and is back in the translation', async () => {
  const translate = vi.spyOn(getBridge().ai, 'translate')
  await translateMessage({ id: 'mail', subject: 'Your sign-in code', text: 'Enter 483920 to go on.' }, 'German')
  expect(translate.mock.lastCall?.[0].text).not.toContain('483920')
  expect(translation()?.parts).toEqual(['[German] Enter 483920 to go on.'])
})

test('thirty translations are kept', async () => {
  translator()
  for (let index = 0; index <= 30; index++) await translateMessage(mail(1, `mail${index}`), 'German')
  expect(translation('mail0')).toBeUndefined()
  expect(useTranslations.getState().shown.has('mail0')).toBe(false)
  expect(useTranslations.getState().byMail.size).toBe(30)
})

test('without text there is nothing to do, without AI the settings open', async () => {
  const translate = translator()
  await translateMessage({ id: 'mail', html: '<img src="cid:a">' }, 'German')
  expect(toasts()).toEqual(['There is no text to translate.'])
  useApp.getState().setAi({ signedIn: false })
  await translateMessage(mail(1), 'German')
  expect(useUi.getState().settings).toMatchObject({ open: true, tab: 'accounts' })
  expect(translate).not.toHaveBeenCalled()
})

test('a used-up allowance offers a plan', async () => {
  useApp.getState().setAi({ signedIn: true, email: 'me@a.test', plan: 'free', quota: null })
  vi.spyOn(getBridge().ai, 'translate').mockRejectedValue(new Error('You have reached your monthly AI allowance.'))
  await translateMessage(mail(1), 'German')
  expect(useUi.getState().subscriptionPrompt).toMatchObject({ reason: 'quota', feature: 'translate' })
  expect(toasts()).toEqual([])
})
