import { ImageOff } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { MailMessage } from '../../shared/mail-message.ts'
import { pillTinted } from '../kit/styles.ts'
import { useApp } from '../state/app.ts'
import { MailBody } from './mail-body.tsx'
import { NoticeBar } from './notice-bar.tsx'
import { hasRemoteContent } from './remote-content.ts'

/** The text of an open message. What the user allows it holds until the message is closed. */
export function ReaderBody({ message }: { readonly message: MailMessage }) {
  const loadRemoteImages = useApp(({ prefs }) => prefs.loadRemoteImages)
  const [imagesAllowed, setImagesAllowed] = useState(false)
  const allowRemoteImages = loadRemoteImages || imagesAllowed
  const hasRemote = useMemo(
    () => !allowRemoteImages && hasRemoteContent(message.html),
    [allowRemoteImages, message.html]
  )
  return (
    <div className="flex flex-col gap-3">
      {hasRemote && (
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
    </div>
  )
}
