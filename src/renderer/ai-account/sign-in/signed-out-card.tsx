/*
 * Draws the signed-out account card for the flow's current step, from heading to submit button.
 * Step and typed texts are shared by the cards in the window, while busy state and problem belong
 * to each card's own form. A submit reads the flow, has submitAction turn it into an action and
 * gives that to the form; the request then moves the flow, which redraws the card. While the
 * sign-in dialog is open, cards outside it are inert and leave notices to the dialog's card.
 */
import { useEffect, useRef } from 'react'
import { DialogDescription, DialogTitle } from '../../kit/dialog.tsx'
import { ErrorNote } from '../../kit/error-note.tsx'
import { isFocusLost } from '../../kit/focus-lost.ts'
import { stepWithArrows } from '../../kit/step-with-arrows.ts'
import { FOCUS_RING, primaryButton } from '../../kit/styles.ts'
import { useApp } from '../../state/app.ts'
import { useUi } from '../../state/ui.ts'
import { DEMO_WRONG_CODE } from '../form-checks.ts'
import { goToOwnKey } from '../settings/go-to-own-key.ts'
import { type Step, useAccountFlow } from './account-flow.ts'
import { submitAction } from './form-actions.ts'
import { LinkButton } from './form-controls.tsx'
import { QuickSignInRow } from './quick-sign-in-row.tsx'
import { giveUpQuickSignIn } from './quick-sign-ins.ts'
import { StepFields } from './step-fields.tsx'
import { StepLinks } from './step-links.tsx'
import { SUBMIT_LABELS, stepWords } from './step-words.tsx'
import { type AccountForm, useAccountForm } from './use-account-form.ts'
import { useSignInOptions } from './use-sign-in-options.ts'

/**
 * Decides more than looks. A 'dialog' card is never covered, 'onboarding' adds the mode tabs, and
 * both give up a running quick sign-in when they unmount, which 'card' doesn't.
 */
type Layout = 'card' | 'dialog' | 'onboarding'

/**
 * The steps that ask for a mailed code, used for the hint in the browser preview. 'google-link' is
 * absent because it asks for a password.
 */
const CODE_STEPS: readonly Step['kind'][] = ['sign-up-code', 'reset', 'mailbox-code']

/**
 * The constant assertion keeps each kind a literal, which lets ModeTabs pass it to moveTo as a
 * step.
 */
const MODES = [
  { kind: 'sign-in', label: 'Sign in' },
  { kind: 'sign-up', label: 'Create account' }
] as const

/** Every way into the account, step by step. The flow is the window's; the request under way is this card's. */
export function SignedOutCard({ layout }: { readonly layout: Layout }) {
  const step = useAccountFlow(({ step }) => step)
  // False while the account is null as well, so the offer to use an own key shows until a key is
  // known.
  const ownKey = useApp(({ ai }) => ai?.ownKey !== undefined)
  // The sign-in dialog's card shows the same flow; keyboard and notices are then its alone.
  const covered = useUi(({ aiSignIn }) => aiSignIn !== null) && layout !== 'dialog'
  const options = useSignInOptions()
  const form = useAccountForm()
  useNotice(form, covered)
  // The settings can be left for a moment. Who closes another screen has given up what runs there.
  useEffect(() => (layout === 'card' ? undefined : giveUpQuickSignIn), [layout])
  const fields = useFirstFieldFallback(step.kind, form.busy)
  const onboarding = layout === 'onboarding'
  // The two steps at which the user still chooses a way in; tabs and quick sign-ins disappear once
  // a code or a reset is under way.
  const atStart = step.kind === 'sign-in' || step.kind === 'sign-up'

  return (
    <div inert={covered} className={`@container flex flex-col gap-4 ${layout === 'card' ? 'py-5' : ''}`}>
      {onboarding && atStart && <ModeTabs current={step.kind} form={form} />}
      <StepHeading step={step} layout={layout} ownKey={ownKey} />
      {atStart && <QuickSignInRow {...options} form={form} stacked={onboarding} />}
      <form
        key={step.kind}
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          // Read at the moment of submitting. This component subscribes to the step and not to the
          // typed texts, so values kept from a render could be out of date.
          form.submit(submitAction(useAccountFlow.getState()))
        }}
        className="flex flex-col gap-3"
      >
        <div ref={fields} className={`grid gap-2.5 ${onboarding ? '' : '@md:grid-cols-2'}`}>
          <StepFields look={layout === 'card' ? 'card' : 'sheet'} disabled={form.busy} />
        </div>
        <ErrorNote error={form.problem} />
        <div className={`flex flex-wrap items-center gap-x-4 gap-y-3 text-muted ${onboarding ? 'justify-center' : ''}`}>
          <button type="submit" disabled={form.busy} className={`${primaryButton} ${onboarding ? 'w-full' : ''}`}>
            {SUBMIT_LABELS[step.kind][form.busy ? 1 : 0]}
          </button>
          <StepLinks form={form} hasTabs={onboarding} />
        </div>
      </form>
      {step.kind === 'sign-in' && !ownKey && (
        <p className={`border-line border-t-[0.5px] pt-4 text-muted text-sm ${onboarding ? 'text-center' : ''}`}>
          Have an API key from OpenAI or another provider?{' '}
          <LinkButton onClick={preferOwnKey}>Use your own key</LinkButton>
        </p>
      )}
    </div>
  )
}

/** The welcome screen stays open behind the settings, and a sign-in there would go on. */
function preferOwnKey(): void {
  // Does nothing when no quick sign-in runs. Otherwise it cancels, and takes a flow that stands at
  // the mailbox code back to the first step.
  giveUpQuickSignIn()
  goToOwnKey()
}

/**
 * Only the selected tab can be reached with Tab; the arrow keys are left to stepWithArrows. Both
 * tabs are disabled while busy, so the step can't be switched here under a running request.
 */
function ModeTabs({ current, form }: { readonly current: Step['kind']; readonly form: AccountForm }) {
  return (
    <div
      role="tablist"
      aria-label="Account mode"
      onKeyDown={stepWithArrows}
      className="grid grid-cols-2 rounded-full bg-fill p-1"
    >
      {MODES.map(({ kind, label }) => (
        <button
          key={kind}
          type="button"
          role="tab"
          aria-selected={kind === current}
          tabIndex={kind === current ? 0 : -1}
          disabled={form.busy}
          onClick={() => {
            // Moving to the same step isn't harmless: moveTo would empty the code, and at
            // 'sign-in' the confirmation too.
            if (kind === current) return
            // The problem lives in the form and not in the flow, so moveTo wouldn't remove it, and
            // it would stand under the other mode's fields.
            form.setProblem(null)
            // Email and password survive the switch, so what was typed under one tab is there
            // under the other. Going back to 'sign-in' empties the confirmation.
            useAccountFlow.getState().moveTo({ kind })
          }}
          className={`h-8 rounded-full font-medium text-muted transition-colors aria-selected:bg-thumb aria-selected:text-ink aria-selected:shadow-soft ${FOCUS_RING}`}
        >
          {label}
        </button>
      ))}
    </div>
  )
}

interface StepHeadingProps {
  readonly step: Step
  readonly layout: Layout
  readonly ownKey: boolean
}

function StepHeading({ step, layout, ownKey }: StepHeadingProps) {
  const demo = useApp(({ platform }) => platform === 'web-demo')
  const { title, intro } = stepWords(step, { onboarding: layout === 'onboarding', ownKey })
  // The name is capitalized because JSX takes a lowercase one for a literal tag. The heading level
  // follows the place: h4 in a card, h2 on the welcome screen, and the kit's own title in the
  // dialog.
  const Title = ({ card: 'h4', dialog: DialogTitle, onboarding: 'h2' } as const)[layout]
  const Intro = layout === 'dialog' ? DialogDescription : 'p'
  return (
    <div className="flex flex-col gap-1">
      <Title className={layout === 'card' ? 'font-semibold text-base' : 'pr-8 font-bold text-xl'}>{title}</Title>
      <Intro className="text-muted">{intro}</Intro>
      {demo && CODE_STEPS.includes(step.kind) && (
        <p className="text-muted text-sm">
          This browser preview sends no email: type any 6 digits except {DEMO_WRONG_CODE}.
        </p>
      )}
    </div>
  )
}

/** Shows, once, the problem that another screen has left. */
function useNotice({ setProblem }: AccountForm, covered: boolean): void {
  const notice = useAccountFlow(({ notice }) => notice)
  useEffect(() => {
    // A covered card leaves the notice for the dialog's card. If the dialog closes with the notice
    // still there, the change of covered runs this effect again and the notice shows here.
    if (notice === null || covered) return
    // The form takes its copy before the flow's is emptied, so the text stays on screen while no
    // other card can show it again. Emptying reruns the effect, which then stops at null.
    setProblem(notice)
    useAccountFlow.getState().update({ notice: null })
  }, [notice, covered, setProblem])
}

/** A link goes with its step, and "Resend code" stays disabled: a keyboard left nowhere moves to the first field. */
function useFirstFieldFallback(kind: Step['kind'], busy: boolean) {
  const fields = useRef<HTMLDivElement>(null)
  // Starts with the values of the first render, so the first run finds no change and opening a
  // card doesn't move the keyboard from here.
  const before = useRef({ kind, busy })
  useEffect(() => {
    const changed = before.current.kind !== kind || before.current.busy !== busy
    // Stored on each run, whether or not the focus moves, so the next run compares with this state
    // and not an older one.
    before.current = { kind, busy }
    // Looked up in the effect because the form is keyed by step: by now the new step's inputs have
    // replaced the old ones.
    const first = fields.current?.querySelector('input')
    // A keyboard that has a place stays there. That includes a code field which has just focused
    // itself, as effects of children run before this one.
    if (changed && first && isFocusLost(first)) first.focus()
  }, [kind, busy])
  return fields
}
