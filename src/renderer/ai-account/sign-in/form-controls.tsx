/*
 * Supplies the inputs and small buttons that sign-in forms are built from. Inputs report plain
 * strings or partial patches instead of events, so callers can pass them on to their state. The
 * typed texts live with the caller; what is held here is whether the code field has had its focus
 * and the tick that redraws the countdown.
 */
import { type ComponentPropsWithRef, useEffect, useRef, useState } from 'react'
import { cardField, fieldClass, linkButton } from '../../kit/styles.ts'
import { AI_CODE_DIGITS, MIN_AI_PASSWORD_LENGTH } from '../form-checks.ts'

/**
 * Twice a second, so the number on screen is about half a second late at worst; a timer of one
 * second could lag by nearly a whole one.
 */
const COUNTDOWN_TICK_MS = 500

export const PASSWORD_LENGTH_HINT = `(at least ${MIN_AI_PASSWORD_LENGTH} characters)`

/** What a field lies on. */
export type FieldLook = 'card' | 'sheet'

interface FieldProps extends Omit<ComponentPropsWithRef<'input'>, 'onChange'> {
  readonly label: string
  readonly look?: FieldLook
  readonly onChange: (value: string) => void
}

/**
 * The label doubles as placeholder unless the attributes bring another. The change handler and the
 * classes come after the spread, so attributes can't replace them.
 */
export function Field({ label, look = 'card', onChange, className = '', ...attributes }: FieldProps) {
  return (
    <input
      aria-label={label}
      placeholder={label}
      autoCapitalize="none"
      spellCheck={false}
      {...attributes}
      onChange={({ target }) => onChange(target.value)}
      className={`${look === 'card' ? cardField : fieldClass} ${className}`}
    />
  )
}

/** Takes the keyboard once, as soon as it isn't disabled. */
export function CodeField({ className = '', ...attributes }: Omit<FieldProps, 'label'>) {
  const input = useRef<HTMLInputElement>(null)
  const hadFocus = useRef(false)
  useEffect(() => {
    // While disabled, the field leaves the mark unset and tries again once enabled. After that the
    // mark keeps a later busy spell from pulling the keyboard back here.
    if (attributes.disabled || hadFocus.current) return
    hadFocus.current = true
    input.current?.focus()
  }, [attributes.disabled])
  return (
    <Field
      {...attributes}
      ref={input}
      label="Code"
      placeholder={`${AI_CODE_DIGITS}-digit code`}
      inputMode="numeric"
      autoComplete="one-time-code"
      // With room for blanks and hyphens.
      maxLength={AI_CODE_DIGITS + 6}
      className={`tabular-nums tracking-[0.25em] placeholder:tracking-normal ${className}`}
    />
  )
}

export interface NewPassword {
  readonly password: string
  readonly confirmation: string
}

interface NewPasswordFieldsProps extends NewPassword {
  readonly look?: FieldLook
  readonly disabled: boolean
  readonly onChange: (patch: Partial<NewPassword>) => void
}

/**
 * Each field reports only its own key, so the caller must merge the patch and not replace both
 * texts with it.
 */
export function NewPasswordFields({ password, confirmation, onChange, ...rest }: NewPasswordFieldsProps) {
  const attributes = { ...rest, type: 'password', autoComplete: 'new-password' }
  return (
    <>
      <Field
        {...attributes}
        label="New password"
        placeholder={`New password ${PASSWORD_LENGTH_HINT}`}
        value={password}
        onChange={(password) => onChange({ password })}
      />
      <Field
        {...attributes}
        label="Confirm new password"
        value={confirmation}
        onChange={(confirmation) => onChange({ confirmation })}
      />
    </>
  )
}

export function LinkButton(attributes: Omit<ComponentPropsWithRef<'button'>, 'type' | 'className'>) {
  // The type follows the spread: inside a form, a button without it would submit.
  return <button {...attributes} type="button" className={linkButton} />
}

interface ResendButtonProps {
  readonly resendAt: number
  readonly busy: boolean
  readonly onClick: () => void
}

export function ResendButton({ resendAt, busy, onClick }: ResendButtonProps) {
  const seconds = useSecondsUntil(resendAt)
  return (
    <LinkButton disabled={busy || seconds > 0} onClick={onClick}>
      <span className="tabular-nums">{seconds > 0 ? `Resend code in ${seconds} s` : 'Resend code'}</span>
    </LinkButton>
  )
}

/**
 * Works from the clock at each render instead of counting down, so late timers cause no drift.
 * With 29,400 ms left it gives 30, and it reaches 0 only when the time has come. A time in the
 * past, or the flow's initial 0, gives 0 at once.
 */
function useSecondsUntil(until: number): number {
  // The count itself is never read; setting it forces the render that looks at the clock again.
  const [, setTicks] = useState(0)
  const seconds = Math.max(0, Math.ceil((until - Date.now()) / 1000))
  const counting = seconds > 0
  useEffect(() => {
    // Depends on whether time is left, not on the seconds, so one timer serves the whole
    // countdown. The render that reaches 0 clears it, and a later resend time starts another.
    if (!counting) return
    const timer = setInterval(() => setTicks((ticks) => ticks + 1), COUNTDOWN_TICK_MS)
    return () => clearInterval(timer)
  }, [counting])
  return seconds
}

export function Address({ children }: { readonly children: string }) {
  return <strong className="wrap-anywhere font-semibold text-ink">{children}</strong>
}
