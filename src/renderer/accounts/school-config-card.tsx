/*
 * Shows one school's mail settings as a card: label, notes, a link to the source, and a server
 * list that folds out. It keeps no state; the caller holds `open` and changes it in `onToggle`, so
 * the list stays as it is until new props arrive.
 */
import { ChevronDown, ExternalLink } from 'lucide-react'
import type { Endpoint } from '../../shared/providers.ts'
import type { SchoolMailConfig } from '../../shared/school-mail-config.ts'
import { linkButton } from '../kit/styles.ts'
import { openInBrowser } from '../state/website.ts'

interface SchoolConfigCardProps {
  readonly config: SchoolMailConfig
  /** The login name, or what is missing for it. */
  readonly login: string
  readonly open: boolean
  readonly onToggle: () => void
}

/** What is known of a school's mail servers, and from where. */
export function SchoolConfigCard({ config, login, open, onToggle }: SchoolConfigCardProps) {
  // Built even while the list is closed. The terms serve as React keys below, so they must differ
  // from each other.
  const rows = [
    ['IMAP', endpointLabel(config.imap)],
    ['SMTP', endpointLabel(config.smtp)],
    ['Login', login]
  ]
  // The date is cut from the text and not converted to local time: '2026-03-04T05:06:07Z' shows as
  // 2026-03-04.
  return (
    <div className="flex flex-col items-start gap-2 rounded-2xl bg-fill px-4 py-3.5">
      <p className="font-semibold">{config.label}</p>
      {config.notes && <p className="select-text text-ink-secondary text-sm">{config.notes}</p>}
      <p className="flex flex-wrap items-center gap-x-4 gap-y-1 text-muted text-sm">
        <button type="button" className={linkButton} onClick={() => openInBrowser(config.sourceUrl)}>
          View settings source
          <ExternalLink aria-hidden size={13} />
        </button>
        <span>Settings checked {config.verifiedAt.slice(0, 'YYYY-MM-DD'.length)}</span>
      </p>
      <button type="button" aria-expanded={open} onClick={onToggle} className={`${linkButton} text-sm`}>
        Mail server settings
        <ChevronDown aria-hidden size={14} className={`transition-transform ${open ? 'rotate-180' : ''}`} />
      </button>
      {open && (
        <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-4 gap-y-1 text-sm">
          {rows.map(([term, detail]) => (
            <div key={term} className="contents">
              <dt className="text-muted">{term}</dt>
              <dd className="select-text break-words">{detail}</dd>
            </div>
          ))}
        </dl>
      )}
    </div>
  )
}

/**
 * `secure` being false stands for STARTTLS, not for a plain connection: smtp.stanford.edu with
 * port 587 and false gives "smtp.stanford.edu:587 · STARTTLS".
 */
function endpointLabel({ host, port, secure }: Endpoint): string {
  return `${host}:${port} · ${secure ? 'SSL/TLS' : 'STARTTLS'}`
}
