import { useEffect, useMemo, useRef } from 'react'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { useTheme } from '../../state/theme.ts'
import { attachMail } from './attach-mail.ts'
import { buildMailDocument } from './mail-document.ts'
import { useInlineImages } from './use-inline-images.ts'

/** The height until the mail has been measured. */
const FIRST_HEIGHT = 120

interface MailBodyProps {
  readonly message: MailMessage
  readonly allowRemoteImages: boolean
}

/** A mail as its sender meant it, in a frame in which nothing can run. */
export function MailBody({ message: { html, text, subject }, message, allowRemoteImages }: MailBodyProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const inlineImages = useInlineImages(message)
  // The theme is no reason to load the mail again: the document at hand takes it over.
  const source = useMemo(
    () =>
      buildMailDocument(
        { html, text, subject },
        { loadRemoteImages: allowRemoteImages, inlineImages, theme: useTheme.getState().theme }
      ),
    [html, text, subject, allowRemoteImages, inlineImages]
  )
  useEffect(
    () => (frame.current ? attachMail(frame.current, source, allowRemoteImages) : undefined),
    [source, allowRemoteImages]
  )
  return (
    <iframe
      ref={frame}
      title="Message body"
      // Never more than this: with scripts beside it a mail could take the frame's walls down.
      sandbox="allow-same-origin"
      srcDoc={source}
      className="block w-full rounded-sm border-0 outline-focus outline-offset-4 data-tabbed:outline-2"
      style={{ height: FIRST_HEIGHT, colorScheme: 'light' }}
    />
  )
}
