/*
 * Draws the card for one AI request and follows the status of its edit: placeholder bars with a
 * Stop button, an error with a way to retry, or the result with its buttons. The card keeps no
 * state of its own. Its buttons call back to the owner, whose next edit brings the next status;
 * copying and the offer of a plan are started from here.
 */
import { Copy, RotateCw, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { isPelliwickQuotaError, openQuotaSubscriptionPrompt } from '../insights/ai-quota.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { SparkleIcon } from '../kit/icons.tsx'
import { pillTinted, smallPrimary } from '../kit/styles.ts'
import { useApp } from '../state/app.ts'
import { languageTag, nativeName } from '../state/languages.ts'
import { copyText } from './copy-text.ts'
import { quotaFeature, type SelectionEdit, type SelectionRequest } from './selection-edits.ts'
import { floatingPanel } from './toolbar-parts.tsx'

/**
 * Has no entry for `translate`, whose heading names the language, and none for the status
 * `failed`, whose heading is the same for all actions. `heading` deals with both before it looks
 * here.
 */
const EDIT_HEADINGS = {
  polish: { running: 'Polishing…', done: 'Polished' },
  grammar: { running: 'Checking grammar…', done: 'Grammar fixed' },
  shorter: { running: 'Shortening…', done: 'Shorter version' },
  custom: { running: 'Rewriting…', done: 'Rewritten' },
  explain: { running: 'Explaining…', done: 'Explanation' }
} as const

interface SelectionResultCardProps {
  /**
   * `status` decides which other fields exist: `result` only when done, `error` only when failed.
   */
  readonly edit: SelectionEdit
  /**
   * Serves the cross and the Stop button alike. Stopping doesn't cancel the request; with the edit
   * gone, its answer is ignored.
   */
  readonly onDiscard: () => void
  /**
   * Offered after a failure and also beside a finished result, to get another one.
   */
  readonly onRetry: () => void
  /** What else can be done with a result. */
  readonly actions?: ReactNode
}

/** One request about selected text, from waiting to its result or failure. */
export function SelectionResultCard({ edit, onDiscard, onRetry, actions }: SelectionResultCardProps) {
  // Only translations and explanations carry a `language`. For the other actions the result's
  // paragraph gets no `lang`, as its language isn't known here, and `dir="auto"` takes the
  // direction from the text in either case.
  const { request } = edit
  return (
    <div aria-live="polite" className={`w-[min(520px,100vw-48px)] rounded-2xl px-4 pt-1.5 pb-3 ${floatingPanel}`}>
      <div className="flex items-center gap-2">
        <SparkleIcon size={16} />
        <h2 className="min-w-0 flex-1 truncate font-semibold">{heading(edit)}</h2>
        <IconButton label="Discard" size="sm" className="-mr-2" onClick={onDiscard}>
          <X size={16} />
        </IconButton>
      </div>
      {edit.status === 'running' && <Waiting onStop={onDiscard} />}
      {edit.status === 'failed' && <Failure request={request} error={edit.error} onRetry={onRetry} />}
      {edit.status === 'done' && (
        <>
          <p
            data-selectable
            dir="auto"
            lang={'language' in request ? languageTag(request.language) : undefined}
            className="wrap-anywhere max-h-60 cursor-text select-text overflow-y-auto whitespace-pre-wrap leading-relaxed"
          >
            {edit.result}
          </p>
          <Buttons>
            {actions}
            <button type="button" className={pillTinted} onClick={() => copyText(edit.result)}>
              <Copy aria-hidden size={14} />
              Copy
            </button>
            <IconButton label="Try again" size="sm" className="-mr-2 ml-auto" onClick={onRetry}>
              <RotateCw size={15} />
            </IconButton>
          </Buttons>
        </>
      )}
    </div>
  )
}

/**
 * The order of the checks matters to the types: once `failed` is out, the status is `running` or
 * `done`, which are the keys of a heading's entry. A finished `grammar` request thus reads
 * “Grammar fixed”.
 */
function heading({ request, status }: SelectionEdit): string {
  if (status === 'failed') return 'AI couldn’t finish'
  if (request.action !== 'translate') return EDIT_HEADINGS[request.action][status]
  const language = nativeName(request.language)
  return status === 'running' ? `Translating to ${language}…` : `Translated to ${language}`
}

/**
 * The bars are hidden from screen readers, which hear the heading of the live region instead.
 */
function Waiting({ onStop }: { readonly onStop: () => void }) {
  return (
    <>
      <div aria-hidden className="grid gap-2 pt-1 *:h-2.5 *:rounded-full *:bg-fill-strong motion-safe:animate-pulse">
        <span />
        <span className="w-[92%]" />
        <span className="w-3/5" />
      </div>
      <Buttons>
        <button type="button" className={pillTinted} onClick={onStop}>
          Stop
        </button>
      </Buttons>
    </>
  )
}

interface FailureProps {
  readonly request: SelectionRequest
  /**
   * Shown to the user as it is, and also what tells a used-up quota from other failures, so its
   * wording must reach this point unchanged.
   */
  readonly error: string
  readonly onRetry: () => void
}

function Failure({ request, error, onRetry }: FailureProps) {
  // Asked of the store, so the buttons follow when the AI account changes while the card is open.
  // With the quota used up, “Upgrade plan” becomes the primary button and “Try again” steps back.
  const usedUp = useApp(({ ai }) => isPelliwickQuotaError(error, ai))
  return (
    <>
      <p className="wrap-anywhere text-danger">{error}</p>
      <Buttons>
        {usedUp && (
          <button
            type="button"
            className={smallPrimary}
            onClick={() => openQuotaSubscriptionPrompt(quotaFeature(request), error)}
          >
            Upgrade plan
          </button>
        )}
        <button type="button" className={usedUp ? pillTinted : smallPrimary} onClick={onRetry}>
          Try again
        </button>
      </Buttons>
    </>
  )
}

function Buttons({ children }: { readonly children: ReactNode }) {
  return <div className="flex items-center gap-2 pt-3">{children}</div>
}
