/*
 * Holds the three ways to a new password: with the current one, with Google's confirmation, or
 * with a mailed code. Each form builds an action from a problem to tell and a request to make, and
 * the shared PasswordForm submits it through the account form hook. The pair of new password
 * fields and its check are common to all three. A request that succeeds shows a toast and closes
 * the form through onDone.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { ErrorNote } from '../../kit/error-note.tsx'
import { pillPrimary, pillTinted } from '../../kit/styles.ts'
import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { useUi } from '../../state/ui.ts'
import { codeDigits, codeProblem, newPasswordProblem, passwordProblem } from '../form-checks.ts'
import { refreshAiAccount } from '../load-ai-account.ts'
import {
  Address,
  CodeField,
  Field,
  type NewPassword,
  NewPasswordFields,
  ResendButton
} from '../sign-in/form-controls.tsx'
import { resendTime, toastCodeResent } from '../sign-in/mailed-code.ts'
import { cancelQuickSignIn } from '../sign-in/quick-sign-ins.ts'
import { type AccountForm, type FormAction, useAccountForm } from '../sign-in/use-account-form.ts'

/**
 * Shared by the Google and the mailed-code form, which end in the same way.
 */
const PASSWORD_SET = 'Password set. Your other devices were signed out.'

interface Closable {
  readonly onDone: () => void
}

export function ChangePasswordForm({ onDone }: Closable) {
  const form = useAccountForm()
  const [currentPassword, setCurrentPassword] = useState('')
  const chosen = useNewPassword(form)
  // Built anew on each render, so the check and the request see the latest text. An empty current
  // password gets its own message, because passwordProblem would say 'Enter your password.' and
  // leave open which of the fields is meant.
  const action: FormAction = {
    problem:
      currentPassword === '' ? 'Enter your current password.' : (passwordProblem(currentPassword) ?? chosen.problem),
    async request() {
      // If this rejects, the toast and onDone are skipped, and the form stays open with what was
      // typed.
      await getBridge().ai.changePassword({ currentPassword, newPassword: chosen.password })
      useUi.getState().pushToast({ message: 'Password changed. Your other devices were signed out.' })
      onDone()
    }
  }
  return (
    <PasswordForm
      title="Change password"
      text="Your other devices will be signed out; this one stays signed in."
      submitLabel={form.busy ? 'Changing…' : 'Change password'}
      form={form}
      action={action}
      onCancel={onDone}
    >
      <Field
        label="Current password"
        type="password"
        autoComplete="current-password"
        disabled={form.busy}
        value={currentPassword}
        onChange={setCurrentPassword}
        className="col-span-full"
      />
      {chosen.fields}
    </PasswordForm>
  )
}

/** For an account made with Google, which vouches for the user in place of a current password. */
export function SetPasswordForm({ onDone }: Closable) {
  const form = useAccountForm()
  const chosen = useNewPassword(form)
  const action: FormAction = {
    problem: chosen.problem,
    async request() {
      await getBridge().ai.setPasswordWithGoogle(chosen.password)
      useUi.getState().pushToast({ message: PASSWORD_SET })
      // The call above gives no account that is used here, so it is read again. Without this the
      // store would still say that there is no password, and the card would go on offering to set
      // one. Awaited so that the card is up to date when the form closes.
      await refreshAiAccount()
      onDone()
    }
  }
  return (
    <PasswordForm
      title="Set a password"
      text="Use it with your email where Google sign-in isn’t available, such as Pelliwick on your phone. Pelliwick confirms it’s you with Google first, and signs out your other devices."
      submitLabel={form.busy ? 'Confirming with Google…' : 'Set password'}
      form={form}
      action={action}
      cancelsWhileBusy
      onCancel={() => {
        // Cancel stays usable during the request because the wait for Google can be long or
        // abandoned. The pending confirmation has to be called off before the form goes.
        if (form.busy) cancelQuickSignIn()
        onDone()
      }}
    >
      {chosen.fields}
    </PasswordForm>
  )
}

/** For an account made through a mailbox: a mailed code vouches for the user. */
export function SetPasswordByCodeForm({ email, onDone }: Closable & { readonly email: string }) {
  const form = useAccountForm()
  const [code, setCode] = useState('')
  /** Null until a code has been sent. */
  const [resendAt, setResendAt] = useState<number | null>(null)
  const chosen = useNewPassword(form)
  // Serves the first sending and each later one. It has no problem to tell, as the address is the
  // account's own and nothing has been typed.
  const sendCode: FormAction = {
    async request() {
      const sent = await getBridge().ai.requestPasswordReset(email)
      // resendAt is the value from the render that made this action: null at the first sending,
      // where the form moving on to the code is sign enough, and a number at a later one, where
      // only the toast shows that something happened.
      if (resendAt !== null) toastCodeResent(sent)
      setResendAt(resendTime(sent))
    }
  }
  const setPassword: FormAction = {
    problem: codeProblem(code) ?? chosen.problem,
    async request() {
      // codeProblem tests the code without spaces and hyphens, so it must be sent that way too:
      // '123 456' passes and goes out as '123456'.
      const account = await getBridge().ai.resetPassword({ email, code: codeDigits(code), password: chosen.password })
      // The reply is the account itself, so no second read is needed as in the Google form.
      useApp.getState().setAi(account)
      useUi.getState().pushToast({ message: PASSWORD_SET })
      onDone()
    }
  }
  const shared = { title: 'Set a password', form, onCancel: onDone }

  // The first of two steps. A successful sending sets resendAt, and the next render shows the
  // fields for code and password instead.
  if (resendAt === null) {
    return (
      <PasswordForm
        {...shared}
        text={
          <>
            Use it with your email to sign in anywhere. Pelliwick sends a code to <Address>{email}</Address> first to
            confirm it’s you.
          </>
        }
        submitLabel={form.busy ? 'Sending…' : 'Send code'}
        action={sendCode}
      />
    )
  }
  return (
    <PasswordForm
      {...shared}
      text={
        <>
          Enter the code we sent to <Address>{email}</Address> and choose a password. Your other devices will be signed
          out.
        </>
      }
      submitLabel={form.busy ? 'Setting…' : 'Set password'}
      action={setPassword}
      link={<ResendButton resendAt={resendAt} busy={form.busy} onClick={() => form.submit(sendCode)} />}
    >
      <CodeField disabled={form.busy} value={code} onChange={setCode} className="col-span-full" />
      {chosen.fields}
    </PasswordForm>
  )
}

/**
 * Returns the fields as an element, not a component, with their state kept in the calling form.
 * Each change is a patch merged over the pair, so typing a confirmation leaves the password alone.
 * 'abcdefgh' typed in both gives the problem null.
 */
function useNewPassword({ busy }: AccountForm) {
  const [typed, setTyped] = useState<NewPassword>({ password: '', confirmation: '' })
  return {
    password: typed.password,
    problem: newPasswordProblem(typed.password, typed.confirmation),
    fields: <NewPasswordFields {...typed} disabled={busy} onChange={(patch) => setTyped({ ...typed, ...patch })} />
  }
}

interface PasswordFormProps {
  readonly title: string
  readonly text: ReactNode
  readonly submitLabel: string
  readonly form: AccountForm
  readonly action: FormAction
  readonly link?: ReactNode
  /**
   * Leaves Cancel enabled during a request. A form that sets this has to call the request off in
   * its own onCancel.
   */
  readonly cancelsWhileBusy?: boolean
  readonly onCancel: () => void
  readonly children?: ReactNode
}

function PasswordForm(props: PasswordFormProps) {
  const { title, text, submitLabel, form, action, link, cancelsWhileBusy = false, onCancel, children } = props
  const element = useRef<HTMLFormElement>(null)
  // Runs once after mounting and focuses the first match in document order. That is the first
  // field, or the submit button where there are no fields, as in the step that sends a code.
  useEffect(() => element.current?.querySelector<HTMLElement>('input, button')?.focus(), [])
  return (
    <form
      ref={element}
      noValidate
      aria-label={title}
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load the page anew.
        event.preventDefault()
        form.submit(action)
      }}
      className="@container flex flex-col gap-3 border-line border-t-[0.5px] py-4"
    >
      <div>
        <h4 className="font-semibold">{title}</h4>
        <p className="text-muted text-sm">{text}</p>
      </div>
      {children && <div className="grid @2xl:grid-cols-2 gap-2.5">{children}</div>}
      <ErrorNote error={form.problem} />
      <div className="flex flex-wrap items-center gap-2">
        <button type="submit" disabled={form.busy} className={pillPrimary}>
          {submitLabel}
        </button>
        <button type="button" disabled={form.busy && !cancelsWhileBusy} className={pillTinted} onClick={onCancel}>
          Cancel
        </button>
        <span className="ml-2">{link}</span>
      </div>
    </form>
  )
}
