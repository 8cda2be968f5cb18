import { TriangleAlert, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '../kit/icon-button.tsx'
import type { ComposeDraft } from './compose-draft.ts'
import { isSending, useCompose } from './compose-store.ts'

/** What the writer has to know before sending, for as long as it is true. */
export function DraftWarnings({ draft: { maybeSent, missingFiles } }: { readonly draft: ComposeDraft }) {
  const dismiss = useCompose(({ dismissMissingFiles }) => dismissMissingFiles)
  const sending = useCompose(isSending)
  return (
    <>
      {maybeSent && (
        <Warning text="This message may have been sent already, even if Sent doesn’t show it. Ask before sending it again." />
      )}
      {missingFiles && (
        <Warning text={`Not attached: ${missingFiles.join(', ')}`}>
          <IconButton label="Dismiss" size="sm" disabled={sending} onClick={dismiss}>
            <X size={15} />
          </IconButton>
        </Warning>
      )}
    </>
  )
}

function Warning({ text, children }: { readonly text: string; readonly children?: ReactNode }) {
  return (
    <div className="mx-3 mt-2 flex min-h-9 shrink-0 items-center gap-2.5 rounded-xl bg-fill pr-1 pl-3 text-sm">
      <TriangleAlert aria-hidden size={16} className="shrink-0 text-danger" />
      <p role="alert" className="wrap-anywhere min-w-0 flex-1 py-1.5">
        {text}
      </p>
      {children}
    </div>
  )
}
