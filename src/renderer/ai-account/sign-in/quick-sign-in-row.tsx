/*
 * Draws the ways to sign in without typing: one large button, links to the alternatives and a list
 * of further mailboxes. A press goes through the card's form to runQuickSignIn, which marks the
 * chosen way as running in the shared flow. What shows depends on that mark, so a card that didn't
 * start the sign-in displays it too and can cancel it.
 */
import { Mail } from 'lucide-react'
import { useState } from 'react'
import { FOCUS_RING } from '../../kit/styles.ts'
import { type QuickWay, useAccountFlow } from './account-flow.ts'
import { LinkButton } from './form-controls.tsx'
import { cancelQuickSignIn, runQuickSignIn } from './quick-sign-ins.ts'
import type { AccountForm } from './use-account-form.ts'
import type { SignInOptions } from './use-sign-in-options.ts'

const WAITING_FOR_GOOGLE = 'Waiting for Google…'

interface QuickSignInRowProps extends SignInOptions {
  readonly form: AccountForm
  readonly stacked: boolean
}

/** The ways in that need no typing. */
export function QuickSignInRow({ form, stacked, google, mailboxes }: QuickSignInRowProps) {
  const running = useAccountFlow(({ running }) => running)
  const [listOpen, setListOpen] = useState(false)
  // The first mailbox gets the large button and the rest go into the list. With no mailbox, first
  // is undefined and the button falls to Google.
  const [first, ...others] = mailboxes
  // A running sign-in keeps the row even when no option is left, or its Cancel would vanish.
  if (!first && !google && running === null) return null
  // A running mailbox takes over the large button: start the second of three from the list, and
  // the button shows that one's progress. A browser sign-in leaves the first mailbox on it, and
  // the waiting text appears beside it instead.
  const shown = running !== null && running !== 'browser' ? running : (first ?? 'browser')

  const start = (way: QuickWay) => {
    // Closed at the start, or the list would reappear as soon as running is null again.
    setListOpen(false)
    // Carries no problem, as there is no typed text to check.
    form.submit({ request: () => runQuickSignIn(way) })
  }
  const button = { disabled: form.busy, onStart: start }

  return (
    <div className="flex flex-col gap-3">
      <div className={`flex flex-wrap items-center gap-x-4 gap-y-2.5 ${stacked ? 'justify-center' : ''}`}>
        <WayButton {...button} way={shown} running={running === shown} centered={stacked} />
        {running === 'browser' && first && (
          <span role="status" className="text-muted">
            {WAITING_FOR_GOOGLE}
          </span>
        )}
        {running !== null && (
          // The one control that is left; where it was started, the button that had the keyboard is disabled.
          <LinkButton autoFocus={form.submitting} onClick={cancelQuickSignIn}>
            Cancel
          </LinkButton>
        )}
        {/* Where there is no room beside the button, the two go below it together. */}
        <span className={`flex flex-wrap gap-x-4 gap-y-2.5 empty:hidden ${stacked ? 'justify-center' : ''}`}>
          {running === null && others.length > 0 && (
            <LinkButton disabled={form.busy} aria-expanded={listOpen} onClick={() => setListOpen(!listOpen)}>
              Use another mailbox
            </LinkButton>
          )}
          {running === null && first && google && (
            <LinkButton disabled={form.busy} onClick={() => start('browser')}>
              {mailboxes.some(({ via }) => via === 'google') ? 'Use another Google account' : 'Continue with Google'}
            </LinkButton>
          )}
        </span>
      </div>
      {listOpen && running === null && (
        <div className="flex flex-col gap-2">
          {others.map((mailbox) => (
            <WayButton {...button} key={mailbox.accountId} way={mailbox} running={false} centered={false} />
          ))}
        </div>
      )}
      <p className="flex items-center gap-3 text-muted text-xs before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
        or with your email
      </p>
    </div>
  )
}

interface WayButtonProps {
  readonly way: QuickWay
  /**
   * Changes the label only; what blocks a press is disabled.
   */
  readonly running: boolean
  readonly disabled: boolean
  readonly centered: boolean
  readonly onStart: (way: QuickWay) => void
}

/**
 * A long address may be cut off in the label, so the title holds it in full. It also keeps the
 * address within reach while the label shows progress.
 */
function WayButton({ way, running, disabled, centered, onStart }: WayButtonProps) {
  return (
    <button
      type="button"
      title={way === 'browser' ? undefined : way.email}
      disabled={disabled}
      onClick={() => onStart(way)}
      className={`flex h-10 max-w-full grow items-center gap-2.5 rounded-full border-[0.5px] border-line bg-surface px-5 font-medium shadow-soft transition-colors enabled:hover:bg-fill disabled:text-muted ${FOCUS_RING} ${centered ? 'w-full justify-center' : ''}`}
    >
      {way === 'browser' || way.via === 'google' ? <GoogleLogo /> : <Mail aria-hidden size={18} className="shrink-0" />}
      <span className="truncate">{wayLabel(way, running)}</span>
    </button>
  )
}

function wayLabel(way: QuickWay, running: boolean): string {
  // Handled first because 'browser' is a plain string; below this line the way is a mailbox with
  // an address and a via.
  if (way === 'browser') return running ? WAITING_FOR_GOOGLE : 'Continue with Google'
  if (!running) return `Continue as ${way.email}`
  // Mailboxes that go through Google get the general wording; for the others the label tells that
  // the mailbox is being looked at for the code.
  return way.via === 'google' ? 'Signing in…' : 'Checking your mailbox…'
}

/**
 * Four open strokes, one for each colour, of which the last also draws the bar. Hidden from screen
 * readers, since the label beside it already names the button.
 */
function GoogleLogo() {
  return (
    <svg aria-hidden="true" width={18} height={18} viewBox="0 0 24 24" fill="none" strokeWidth="4" className="shrink-0">
      <path d="M18.4 5.6A9 9 0 0 0 4 7.9" stroke="#ea4335" />
      <path d="M4 7.9a9 9 0 0 0 0 8.2" stroke="#fbbc05" />
      <path d="M4 16.1a9 9 0 0 0 14 2.6" stroke="#34a853" />
      <path d="M18 18.7a9 9 0 0 0 3-6.7h-9" stroke="#4285f4" />
    </svg>
  )
}
