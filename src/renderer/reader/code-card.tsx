import { type ClipboardEvent, useMemo } from 'react'
import type { MailMessage } from '../../shared/mail-message.ts'
import { extractVerificationCode } from '../../shared/secrets/verification-code.ts'
import { CopyCodeButton } from '../kit/copy-code-button.tsx'
import { toastError } from '../state/toast-error.ts'
import { cardClass } from './card-class.ts'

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
        <CopyCodeButton key={code} code={code} label="Copy code" onError={toastError} />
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
