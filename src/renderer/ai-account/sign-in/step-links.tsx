import { useAccountFlow } from './account-flow.ts'
import { sendResetCodeAction, signUpAction } from './form-actions.ts'
import { LinkButton, ResendButton } from './form-controls.tsx'
import { cancelQuickSignIn, runQuickSignIn } from './quick-sign-ins.ts'
import { type AccountForm, useAccountForm } from './use-account-form.ts'

interface StepLinksProps {
  readonly form: AccountForm
  /** The welcome screen has tabs in place of the links between signing in and signing up. */
  readonly hasTabs: boolean
}

/** Where one can go from the flow's step. */
export function StepLinks({ form, hasTabs }: StepLinksProps) {
  const flow = useAccountFlow()
  const { step, resendAt } = flow
  const link = (label: string, kind: 'sign-in' | 'sign-up' | 'forgot', leave?: () => void) => (
    <LinkButton
      disabled={form.busy}
      onClick={() => {
        leave?.()
        form.setProblem(null)
        flow.moveTo({ kind })
      }}
    >
      {label}
    </LinkButton>
  )
  const resend = { resendAt, busy: form.busy }

  switch (step.kind) {
    case 'sign-in':
      return (
        <>
          {link('Forgot password?', 'forgot')}
          {!hasTabs && <span>New to Pelliwick AI? {link('Create a free account', 'sign-up')}</span>}
        </>
      )
    case 'sign-up':
      return !hasTabs && <span>Already have an account? {link('Sign in instead', 'sign-in')}</span>
    case 'sign-up-code':
      return (
        <>
          <ResendButton {...resend} onClick={() => form.submit(signUpAction(step.email, flow))} />
          {link('Use a different email', 'sign-up')}
        </>
      )
    case 'forgot':
      return link('Back to sign in', 'sign-in')
    case 'reset':
      return (
        <>
          <ResendButton {...resend} onClick={() => form.submit(sendResetCodeAction(step.email))} />
          {link('Back to sign in', 'sign-in')}
        </>
      )
    case 'mailbox-code':
      return (
        <>
          <ReadMailboxAgain {...resend} mailbox={step} onStart={() => form.setProblem(null)} />
          {link('Back to sign in', 'sign-in', cancelQuickSignIn)}
        </>
      )
    case 'google-link':
      return (
        <>
          {link('Forgot password?', 'forgot', cancelQuickSignIn)}
          {link('Back to sign in', 'sign-in', cancelQuickSignIn)}
        </>
      )
  }
}

interface ReadMailboxAgainProps {
  readonly mailbox: { readonly accountId: string; readonly email: string }
  readonly resendAt: number
  readonly busy: boolean
  readonly onStart: () => void
}

/** A request beside the card's own: the code can be typed while the mailbox is searched for it. */
function ReadMailboxAgain({ mailbox: { accountId, email }, onStart, ...resend }: ReadMailboxAgainProps) {
  const { submit } = useAccountForm()
  const reading = useAccountFlow(({ running }) => running !== null)
  const start = () => {
    onStart()
    submit({ request: () => runQuickSignIn({ accountId, email, via: 'code' }) })
  }
  if (reading) return <span role="status">Checking your mailbox…</span>
  return <ResendButton {...resend} onClick={start} />
}
