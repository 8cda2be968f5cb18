/*
 * Offers, in a dialog, to sign in as the mailbox that the UI store holds. The offer stays only
 * while the service exists, an account without AI access is there and the user hasn't turned such
 * offers off; otherwise it removes itself from the store. Continue runs the mailbox sign-in, and
 * when that needs the user, the sign-in dialog takes over at the step left in the shared flow.
 */
import { useEffect, useRef } from 'react'
import { hasAiAccess } from '../../insights/ai-access.ts'
import { DialogDescription, DialogRoot, DialogSheet, DialogTitle } from '../../kit/dialog.tsx'
import { ErrorNote } from '../../kit/error-note.tsx'
import { primaryButton, secondaryButton } from '../../kit/styles.ts'
import { useApp } from '../../state/app.ts'
import { useUi } from '../../state/ui.ts'
import { useRequest } from '../../state/use-request.ts'
import { useAccountFlow } from './account-flow.ts'
import { Address } from './form-controls.tsx'
import { mailboxPromptOff, setMailboxPromptOff } from './mailbox-prompt-switch.ts'
import { cancelQuickSignIn, ignoreCancellation, signInWithMailbox } from './quick-sign-ins.ts'

/** Mounted once. Offers to sign in as the mailbox that was just added. */
export function MailboxSignInPrompt() {
  const mailbox = useUi(({ mailboxPrompt }) => mailboxPrompt)
  // The key gives another mailbox a fresh Offer, so a closed mark or an error from the one before
  // doesn't carry over.
  return mailbox && <Offer key={mailbox.accountId} {...mailbox} />
}

function Offer({ accountId, email }: { readonly accountId: string; readonly email: string }) {
  const { closeMailboxPrompt, openAiSignIn } = useUi.getState()
  const wanted = useApp(({ ai, hasAiService }) => hasAiService && ai !== null && !hasAiAccess(ai))
  const eligible = wanted && !mailboxPromptOff()
  const { busy, error, run } = useRequest()
  // A ref, because signIn goes on after its wait and must see a close that happened meanwhile, not
  // the value from the render that started it.
  const closed = useRef(false)
  const wayOut = useRef<HTMLButtonElement>(null)
  const wayOn = useRef<HTMLButtonElement>(null)

  useEffect(() => {
    // The wait may take minutes, and the button that had the keyboard is disabled.
    if (!busy) return
    // Cancel holds the keyboard during the wait; the cleanup gives it back to Continue, if that
    // button is still there.
    wayOut.current?.focus()
    return () => wayOn.current?.focus()
  }, [busy])

  useEffect(() => {
    // A sign-in that succeeds ends eligibility while its request still runs. The prompt then stays
    // until signIn closes it.
    if (!eligible && !busy) closeMailboxPrompt()
  }, [eligible, busy, closeMailboxPrompt])

  const signIn = async () => {
    const problem = await signInWithMailbox(accountId)
    // Once the user has closed the offer, a late answer must not close a newer prompt or open the
    // dialog.
    if (closed.current) return
    closeMailboxPrompt()
    // Null means signed in. An empty text still opens the dialog, since the flow waits at a step
    // for the user, but leaves no notice.
    if (problem === null) return
    // The dialog first, or a card that lies under it would take the notice.
    openAiSignIn()
    if (problem) useAccountFlow.getState().update({ notice: problem })
  }
  const close = () => {
    // Marked before cancelling, so that whatever the cancelled request still brings finds the
    // offer closed.
    closed.current = true
    if (busy) cancelQuickSignIn()
    closeMailboxPrompt()
  }
  const decline = () => {
    // Only "Not now" is remembered. Cancel and dismissing the dialog go straight to close, and the
    // next added mailbox may bring the offer again.
    setMailboxPromptOff(true)
    close()
  }

  return (
    <DialogRoot open={eligible} onOpenChange={close}>
      <DialogSheet className="w-[min(460px,92vw)] gap-3 p-7">
        <DialogTitle className="font-bold text-xl">Use this mailbox for Pelliwick AI?</DialogTitle>
        <DialogDescription className="text-muted">
          Sign in to Pelliwick AI as <Address>{email}</Address>, with no password to make up. Pelliwick confirms the
          address by itself: it reads the code the service sends there.
        </DialogDescription>
        <ErrorNote error={error} />
        <div className="mt-3 flex justify-end gap-2">
          <button ref={wayOut} type="button" className={secondaryButton} onClick={busy ? close : decline}>
            {busy ? 'Cancel' : 'Not now'}
          </button>
          <button
            ref={wayOn}
            type="button"
            data-first-focus
            disabled={busy}
            className={primaryButton}
            onClick={() => void run(() => signIn().catch(ignoreCancellation), 'Could not sign in. Please try again.')}
          >
            {busy ? 'Checking your mailbox…' : 'Continue'}
          </button>
        </div>
      </DialogSheet>
    </DialogRoot>
  )
}
