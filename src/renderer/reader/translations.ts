import { create } from 'zustand'
import type { MailMessage } from '../../shared/mail-message.ts'
import { findCodes } from '../../shared/secrets/hide-codes.ts'
import { aiSettingsTab, hasAiAccess } from '../insights/ai-access.ts'
import { handleAiQuotaError } from '../insights/ai-quota.ts'
import { askWithout } from '../insights/keep-secrets.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { type TargetLanguage, translationLanguage } from '../state/languages.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { splitForTranslation, translationSource } from './translation-source.ts'

const MAX_TRANSLATIONS = 30

export interface Translation {
  readonly language: TargetLanguage
  /** The chunks that are done, in their order. */
  readonly parts: readonly string[]
  readonly total: number
  readonly status: 'translating' | 'done' | 'failed'
  /** Only the beginning of a long mail was translated. */
  readonly truncated: boolean
  /** The run that it belongs to; an earlier one must not write into it any more. */
  readonly run: number
}

interface Translations {
  /** By mail id, the one written last at the end. */
  readonly byMail: ReadonlyMap<string, Translation>
  /** The mails that show their translation. */
  readonly shown: ReadonlySet<string>
}

/** The translations of this window; a reloaded page has none. */
export const useTranslations = create<Translations>()(() => ({ byMail: new Map(), shown: new Set() }))

/** The translation that stands in the mail's place, if one does. */
export function useShownTranslation(mailId: string): Translation | undefined {
  return useTranslations(({ byMail, shown }) => (shown.has(mailId) ? byMail.get(mailId) : undefined))
}

let lastRun = 0

/** Translates a mail in place, from where an earlier try has stopped. */
export async function translateMessage(
  message: Pick<MailMessage, 'id' | 'text' | 'html'> & Partial<Pick<MailMessage, 'subject' | 'hasListUnsubscribe'>>,
  language: TargetLanguage = translationLanguage(useApp.getState().prefs.summaryLanguage)
): Promise<void> {
  const { ai } = useApp.getState()
  if (!hasAiAccess(ai)) return useUi.getState().openSettings(aiSettingsTab(ai))
  const { id, subject = '', hasListUnsubscribe = false } = message
  const earlier = useTranslations.getState().byMail.get(id)
  const same = earlier?.language === language ? earlier : undefined
  if (same && same.status !== 'failed') return showTranslation(id)

  const { text, truncated } = translationSource(message)
  const chunks = splitForTranslation(text)
  if (chunks.length === 0) {
    useUi.getState().pushToast({ message: 'There is no text to translate.' })
    return
  }
  lastRun++
  const run = lastRun
  const parts = same?.total === chunks.length ? same.parts : []
  store(id, { language, parts, total: chunks.length, status: 'translating', truncated, run })
  showTranslation(id)
  await translateChunks(id, run, chunks.slice(parts.length), language, findCodes({ subject, text, hasListUnsubscribe }))
}

/** Hides the translation; it stays at hand. */
export function showOriginal(mailId: string): void {
  useTranslations.setState(({ shown }) => ({ shown: new Set([...shown].filter((id) => id !== mailId)) }))
}

/** How far a translation is, in words. */
export function progressText({ language, parts, total, status, truncated }: Translation): string {
  switch (status) {
    case 'translating':
      return `Translating to ${language}…${total > 1 ? ` ${parts.length} of ${total}` : ''}`
    case 'failed':
      return `Translation to ${language} stopped after ${parts.length} of ${total} parts.`
    case 'done':
      return `Translated to ${language}${truncated ? ': the first part of this long email.' : '.'}`
  }
}

async function translateChunks(
  mailId: string,
  run: number,
  chunks: readonly string[],
  language: TargetLanguage,
  codes: readonly string[]
): Promise<void> {
  try {
    for (const chunk of chunks) {
      const text = await askWithout(codes, chunk, (safe) => getBridge().ai.translate({ text: safe, language }))
      if (!update(mailId, run, ({ parts }) => ({ parts: [...parts, text] }))) return
    }
    update(mailId, run, () => ({ status: 'done' }))
  } catch (error) {
    const ours = update(mailId, run, () => ({ status: 'failed' }))
    if (ours && !handleAiQuotaError(error, 'translate')) toastError(error, 'Translation failed.')
  }
}

/** Changes the translation if it still belongs to the run; says whether it does. */
function update(mailId: string, run: number, change: (translation: Translation) => Partial<Translation>): boolean {
  const translation = useTranslations.getState().byMail.get(mailId)
  if (translation?.run !== run) return false
  store(mailId, { ...translation, ...change(translation) })
  return true
}

function store(mailId: string, translation: Translation): void {
  useTranslations.setState(({ byMail, shown }) => {
    const others = [...byMail].filter(([id]) => id !== mailId).slice(1 - MAX_TRANSLATIONS)
    const kept = new Map([...others, [mailId, translation] as const])
    return { byMail: kept, shown: new Set([...shown].filter((id) => kept.has(id))) }
  })
}

function showTranslation(mailId: string): void {
  useTranslations.setState(({ shown }) => ({ shown: new Set([...shown, mailId]) }))
}
