import { Check, Copy } from 'lucide-react'
import { type ClipboardEvent, useEffect, useMemo, useState } from 'react'
import type { MailMessage } from '../../shared/mail-message.ts'
import { pillTinted } from '../kit/styles.ts'
import { toastError } from '../state/toast-error.ts'
import { cardClass } from './card-class.ts'
import { extractVerificationCode } from './verification-code.ts'

const COPIED_RESET_MS = 1600

/** The one-time code of a mail, large enough to be typed elsewhere. */
export function CodeCard({ message }: { readonly message: MailMessage }) {
  const { subject, text, html, snippet, category, hasListUnsubscribe } = message
  const hasCalendarInvite = message.calendar !== undefined
  const code = useMemo(
    () => extractVerificationCode({ subject, text, html, snippet, category, hasCalendarInvite, hasListUnsubscribe }),
    [subject, text, html, snippet, category, hasCalendarInvite, hasListUnsubscribe]
  )
  if (code === null) return null
  return (
    <section aria-label="Verification code" className={cardClass}>
      <h2 className="font-semibold text-muted text-xs">Verification code</h2>
      <div className="mt-2.5 flex flex-wrap items-center gap-x-5 gap-y-3">
        <CodeTiles code={code} />
        <CopyButton key={code} code={code} />
      </div>
    </section>
  )
}

function CodeTiles({ code }: { readonly code: string }) {
  return (
    <div
      role="img"
      aria-label={code}
      onCopy={copyCleanSelection}
      className="flex select-text flex-wrap items-center gap-1.5 font-mono text-[22px] tabular-nums slashed-zero"
    >
      {Array.from(code, (character, index) =>
        character === '-' ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a character has nothing but its place.
          <span key={index} className="text-muted">
            -
          </span>
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: as above.
          <span key={index} className="grid h-11 min-w-9 place-items-center rounded-xl bg-fill px-1.5">
            {character}
          </span>
        )
      )}
    </div>
  )
}

/** The tiles stand apart, which a selection over them would copy as blanks. */
function copyCleanSelection(event: ClipboardEvent): void {
  const selected = (window.getSelection()?.toString() ?? '').replace(/\s/g, '')
  if (selected === '') return
  event.preventDefault()
  event.clipboardData.setData('text/plain', selected)
}

function CopyButton({ code }: { readonly code: string }) {
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), COPIED_RESET_MS)
    return () => clearTimeout(timer)
  }, [copied])
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(code)
      setCopied(true)
    } catch (error) {
      toastError(error, 'Couldn’t copy the code.')
    }
  }
  const Icon = copied ? Check : Copy
  return (
    <button
      type="button"
      aria-label={copied ? 'Code copied' : `Copy code ${code}`}
      onClick={copy}
      className={pillTinted}
    >
      <Icon aria-hidden size={16} />
      {copied ? 'Copied' : 'Copy code'}
    </button>
  )
}
