import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { inlineImagesToLoad, loadInlineImages, NO_IMAGES, settledImages, watchInlineImages } from './inline-images.ts'
import type { InlineImages } from './mail-html.ts'

/** The images that a mail's HTML links to, once they are there. The map stays the same until they change. */
export function useInlineImages(message: MailMessage): InlineImages {
  const { id, html, attachments } = message
  const wanted = useMemo(() => inlineImagesToLoad({ html, attachments }), [html, attachments])
  const needed = wanted.body || wanted.cids.length > 0
  const key = [id, wanted.body, wanted.cids.join(' ')].join('|')
  const [loaded, setLoaded] = useState<{ readonly key: string; readonly images: InlineImages } | null>(null)

  const load = useEffectEvent(() => loadInlineImages(message, wanted))
  useEffect(() => {
    if (!needed) return
    const release = watchInlineImages(id)
    let current = true
    void load().then((images) => current && setLoaded({ key, images }))
    return () => {
      current = false
      release()
    }
  }, [needed, id, key])

  if (!needed) return NO_IMAGES
  return loaded?.key === key ? loaded.images : (settledImages(id, wanted) ?? NO_IMAGES)
}
