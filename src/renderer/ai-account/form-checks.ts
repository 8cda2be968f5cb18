/*
 * Checks what people type into the account forms before a request is made. The functions are pure,
 * so they can run on each render, and the larger ones chain the smaller with ??, which makes the
 * order of the checks the order in which problems are told.
 */
import type { Credentials } from '../../bridge/ai-account.ts'
import { AI_EMAIL_CHARS, MAX_AI_PASSWORD_CHARS } from '../../shared/ai-limits.ts'

// Each check answers what is wrong, or null.

export const MIN_AI_PASSWORD_LENGTH = 8
export const AI_CODE_DIGITS = 6
export const PASSWORDS_DIFFER_MESSAGE = "The passwords don't match."

/** The demo takes every code but this one. */
export const DEMO_WRONG_CODE = '739518'

/**
 * Looks only for an @ and a length within both limits, counted without the spaces around it: ' a@b
 * ' counts as 3.
 */
export function emailProblem(email: string): string | null {
  const { length } = email.trim()
  const fits = email.includes('@') && length >= AI_EMAIL_CHARS.min && length <= AI_EMAIL_CHARS.max
  return fits ? null : 'Enter a valid email address.'
}

export function passwordProblem(password: string): string | null {
  return password === '' ? 'Enter your password.' : longPasswordProblem(password)
}

export function newPasswordProblem(password: string, confirmation: string): string | null {
  if (password === '') return 'Enter a password.'
  if (password.length < MIN_AI_PASSWORD_LENGTH) {
    return `Use a password of at least ${MIN_AI_PASSWORD_LENGTH} characters.`
  }
  // The mismatch comes last: 'abc' with 'abd' is told its length, 'abcdefgh' with 'abcdefg' that
  // the two differ.
  return longPasswordProblem(password) ?? (password === confirmation ? null : PASSWORDS_DIFFER_MESSAGE)
}

/**
 * Without a confirmation the password stands in for it, so a sign-up can't fail on a mismatch.
 */
export function credentialsProblem(
  mode: 'sign-in' | 'sign-up',
  { email, password }: Credentials,
  confirmation = password
): string | null {
  return (
    emailProblem(email) ??
    passwordProblem(password) ??
    (mode === 'sign-up' ? newPasswordProblem(password, confirmation) : null)
  )
}

function longPasswordProblem(password: string): string | null {
  return password.length > MAX_AI_PASSWORD_CHARS ? `A password has at most ${MAX_AI_PASSWORD_CHARS} characters.` : null
}

/** People type codes in groups. */
export function codeDigits(code: string): string {
  return code.replace(/[\s-]/g, '')
}

export function codeProblem(code: string): string | null {
  const digits = codeDigits(code)
  // '123-456' is tested as '123456' and fits. The length alone would let 'abcdef' through.
  const fits = digits.length === AI_CODE_DIGITS && /^\d+$/.test(digits)
  return fits ? null : `Enter the ${AI_CODE_DIGITS}-digit code from the email.`
}
