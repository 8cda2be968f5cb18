/*
 * Lets a signed-in user enter a promo code, or see and remove the one that is held. The field
 * shows one of three things: the held code, the open form, or a button that opens the form. The
 * code itself lives in the billing store, so applying it there is what turns the form into the
 * held code; the form keeps just its text and the state of its request.
 */
import { Ticket, X } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import type { Promo } from '../../../bridge/ai-account.ts'
import { ErrorNote } from '../../kit/error-note.tsx'
import { Spinner } from '../../kit/spinner.tsx'
import { FOCUS_RING, fieldClass, linkButton, primaryButton, secondaryButton } from '../../kit/styles.ts'
import { useRequest } from '../../state/use-request.ts'
import { useInlineForm } from '../use-inline-form.ts'
import { applyPromo, clearPromo, useBilling, useCredits } from './billing-store.ts'
import { promoSummary } from './billing-words.ts'

const MAX_CODE_CHARS = 64

/** For a signed-in user. Shows nothing where the service knows no codes. */
export function PromoCodeField({ canSubscribe }: { readonly canSubscribe: boolean }) {
  const promo = useBilling(({ promo }) => promo)
  const form = useInlineForm()
  // useCredits is a hook although it stands in a condition: it runs on each render, as nothing
  // returns before it. It must stay above the other returns.
  if (!useCredits()) return null
  // A held code comes before an open form, so the form is not shown beside it.
  if (promo) return <HeldPromo promo={promo} canSubscribe={canSubscribe} />
  if (form.isOpen) return <PromoForm onDone={form.close} />
  return (
    <button {...form.opener} type="button" className={`${linkButton} self-start`}>
      Have a promo or invite code?
    </button>
  )
}

/**
 * The extra sentence is for someone who cannot start a new subscription and holds a code that is
 * not for credits: the code changes nothing for them now. A code that counts for credits can still
 * be used, so the sentence is left out.
 */
function HeldPromo({ promo, canSubscribe }: { readonly promo: Promo; readonly canSubscribe: boolean }) {
  return (
    <p role="status" className="text-muted">
      <span className="mr-2 inline-flex items-center gap-1.5 rounded-full bg-accent-soft py-0.5 pr-0.5 pl-2.5 align-middle font-semibold text-[13px] text-accent-ink">
        <Ticket aria-hidden size={14} />
        {promo.code}
        <button
          type="button"
          data-place="promo-code"
          aria-label={`Remove code ${promo.code}`}
          onClick={clearPromo}
          className={`grid size-6 place-items-center rounded-full hover:bg-accent-soft ${FOCUS_RING}`}
        >
          <X aria-hidden size={13} />
        </button>
      </span>
      {promoSummary(promo)}.
      {!canSubscribe &&
        !promo.appliesTo.credits &&
        ' It applies to new subscriptions: a plan change in Manage subscription keeps your current price.'}
    </p>
  )
}

function PromoForm({ onDone }: { readonly onDone: () => void }) {
  // Holds the text as it was typed. The capitals in the field are styling alone: 'half' looks like
  // 'HALF' but is passed on as 'half'.
  const [text, setText] = useState('')
  const { busy: checking, error, setError, run } = useRequest()
  const apply = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    await run(async () => {
      // The form closes only after the code was accepted. When applyPromo throws, the next line is
      // skipped, so the form stays open with the text still in it, ready to be corrected.
      await applyPromo(text.trim())
      onDone()
    }, 'This code can’t be used right now.')
  }
  return (
    <form noValidate onSubmit={(event) => void apply(event)} className="flex flex-col gap-2">
      <div className="flex gap-2">
        <input
          data-place="promo-code"
          aria-label="Promo or invite code"
          placeholder="Promo or invite code"
          maxLength={MAX_CODE_CHARS}
          // biome-ignore lint/a11y/noAutofocus: the field was opened to be typed in.
          autoFocus
          autoComplete="off"
          autoCapitalize="characters"
          spellCheck={false}
          value={text}
          onChange={({ target }) => {
            // The error was about the earlier text, so it goes with the first change. Spaces
            // around the code may stay in the field: they are trimmed when it is sent, and a text
            // of spaces alone leaves Apply disabled.
            setText(target.value)
            setError(null)
          }}
          className={`${fieldClass} max-w-72 uppercase tracking-widest placeholder:normal-case placeholder:tracking-normal`}
        />
        <button type="submit" disabled={checking || text.trim() === ''} className={primaryButton}>
          {checking && <Spinner />}
          Apply
        </button>
        <button type="button" className={secondaryButton} onClick={onDone}>
          Cancel
        </button>
      </div>
      <ErrorNote error={error} />
    </form>
  )
}
