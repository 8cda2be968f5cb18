/*
 * Shows the links of a summary as a row that wraps, and opens them through `openLink` instead of
 * letting the window navigate.
 */
import type { SummaryLink } from '../../shared/insight.ts'
import { linkTitle } from '../kit/link-title.ts'
import { FOCUS_RING } from '../kit/styles.ts'
import { openLink } from './open-link.ts'

interface SummaryLinksProps {
  readonly links: readonly SummaryLink[]
  readonly className?: string
}

export function SummaryLinks({ links, className = '' }: SummaryLinksProps) {
  return (
    <div className={`flex flex-wrap gap-x-4 gap-y-1 ${className}`}>
      {links.map(({ label, url }) => (
        <a
          key={url}
          href={url}
          title={linkTitle(url)}
          onClick={(event) => {
            // Otherwise the anchor would also follow its `href` in the app's own window.
            // `openLink` sends web addresses to the browser and `mailto:` to the composer, and
            // does nothing for other schemes.
            event.preventDefault()
            openLink(url)
          }}
          className={`max-w-full truncate rounded-sm text-accent-ink hover:underline ${FOCUS_RING}`}
        >
          {label}
        </a>
      ))}
    </div>
  )
}
