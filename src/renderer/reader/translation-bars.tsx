import { Languages } from 'lucide-react'
import type { Insight } from '../../shared/insight.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { pillTinted } from '../kit/styles.ts'
import { languageName, needsTranslation, type TargetLanguage } from '../state/languages.ts'
import { NoticeBar } from './notice-bar.tsx'
import { progressText, showOriginal, type Translation, translateMessage } from './translations.ts'

/** These buttons take each other's place, and the keyboard with it. */
const placeOf = ({ id }: MailMessage) => `translation ${id}`

interface TranslateOfferProps {
  readonly message: MailMessage
  readonly insight: Insight | null | undefined
  readonly target: TargetLanguage
}

/** Stands above a mail in another language than the user reads. */
export function TranslateOffer({ message, insight, target }: TranslateOfferProps) {
  if (insight?.source !== 'claude' || !needsTranslation(insight.language, target)) return null
  return (
    <NoticeBar
      icon={Languages}
      actions={
        <button
          type="button"
          data-place={placeOf(message)}
          className={pillTinted}
          onClick={() => void translateMessage(message, target)}
        >
          {`Translate to ${target}`}
        </button>
      }
    >
      {`This email is in ${languageName(insight.language)}.`}
    </NoticeBar>
  )
}

interface TranslationStatusProps {
  readonly message: MailMessage
  readonly translation: Translation
}

/** Stands above a translation. */
export function TranslationStatus({ message, translation }: TranslationStatusProps) {
  return (
    <NoticeBar
      icon={Languages}
      live
      actions={
        <>
          {translation.status === 'failed' && (
            <button
              type="button"
              data-place={placeOf(message)}
              className={pillTinted}
              onClick={() => void translateMessage(message, translation.language)}
            >
              Try again
            </button>
          )}
          <button
            type="button"
            data-place={placeOf(message)}
            className={pillTinted}
            onClick={() => showOriginal(message.id)}
          >
            Show original
          </button>
        </>
      }
    >
      {progressText(translation)}
    </NoticeBar>
  )
}
