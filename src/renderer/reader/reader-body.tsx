import { ImageOff } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Insight } from '../../shared/insight.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import { pillTinted } from '../kit/styles.ts'
import { useApp } from '../state/app.ts'
import { translationLanguage } from '../state/languages.ts'
import { MailBody } from './body/mail-body.tsx'
import { hasRemoteContent } from './body/remote-content.ts'
import { NoticeBar } from './notice-bar.tsx'
import { TranslatedBody } from './translated-body.tsx'
import { TranslateOffer, TranslationStatus } from './translation-bars.tsx'
import { useShownTranslation } from './translations.ts'

interface ReaderBodyProps {
  readonly message: MailMessage
  readonly insight: Insight | null | undefined
}

/** The text of an open message, or its translation. What the user allows it holds until it is closed. */
export function ReaderBody({ message, insight }: ReaderBodyProps) {
  const loadRemoteImages = useApp(({ prefs }) => prefs.loadRemoteImages)
  const target = useApp(({ prefs }) => translationLanguage(prefs.summaryLanguage))
  const translation = useShownTranslation(message.id)
  const [imagesAllowed, setImagesAllowed] = useState(false)
  const allowRemoteImages = loadRemoteImages || imagesAllowed
  const imagesBlocked = useMemo(
    () => !allowRemoteImages && hasRemoteContent(message.html),
    [allowRemoteImages, message.html]
  )
  if (translation) {
    return (
      <>
        <TranslationStatus message={message} translation={translation} />
        <TranslatedBody translation={translation} />
      </>
    )
  }
  return (
    <>
      <TranslateOffer message={message} insight={insight} target={target} />
      {imagesBlocked && (
        <NoticeBar
          icon={ImageOff}
          actions={
            <button type="button" className={pillTinted} onClick={() => setImagesAllowed(true)}>
              Show images
            </button>
          }
        >
          Remote images are hidden to protect your privacy.
        </NoticeBar>
      )}
      <MailBody message={message} allowRemoteImages={allowRemoteImages} />
    </>
  )
}
