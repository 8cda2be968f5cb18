/*
 * Lists the mail services as rows of buttons and reports the picked one through `onPick`. It keeps
 * no state: `CHOICES` sets which rows there are and their order, and the caller decides which step
 * follows.
 */
import { ChevronRight } from 'lucide-react'
import { INNER_FOCUS_RING, rowSeparator } from '../kit/styles.ts'
import { CHOICES, type ChooserKind, chooserLabel } from './add-account-step.ts'
import { SetupIcon } from './step-header.tsx'

/** The first question to a new user: where is your mail? */
export function ProviderList({ onPick }: { readonly onPick: (kind: ChooserKind) => void }) {
  // Focus goes to the row at position 0, whichever kind that is, so reordering `CHOICES` moves it.
  // The `|| undefined` matters for the other rows: React would write a `data-` attribute of false
  // as the text "false", and a selector for the bare attribute would then match them too.
  return (
    <>
      <ul className="mx-7 min-h-0 overflow-y-auto rounded-2xl bg-fill">
        {CHOICES.map((kind, position) => (
          <li key={kind} className={rowSeparator}>
            <button
              type="button"
              // biome-ignore lint/a11y/noAutofocus: the list is what the dialog opens for, not its close button.
              autoFocus={position === 0}
              data-first-focus={position === 0 || undefined}
              onClick={() => onPick(kind)}
              className={`flex h-[50px] short:h-[42px] w-full items-center gap-3.5 rounded-2xl px-4 text-left font-medium transition-colors hover:bg-fill ${INNER_FOCUS_RING}`}
            >
              <span className="grid w-[22px] place-items-center">
                <SetupIcon kind={kind} size={22} />
              </span>
              <span className="flex-1">{chooserLabel(kind)}</span>
              <ChevronRight aria-hidden size={17} className="text-faint" />
            </button>
          </li>
        ))}
      </ul>
      <p className="px-7 pt-4 pb-6 text-center text-muted text-sm">
        Passwords and sign-in tokens are encrypted and stay on this device.
      </p>
    </>
  )
}
