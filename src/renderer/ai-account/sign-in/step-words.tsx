import type { ReactNode } from 'react'
import { AI_CODE_DIGITS } from '../form-checks.ts'
import type { Step } from './account-flow.ts'
import { Address } from './form-controls.tsx'

/** The submit button's label, and what it reads while its request runs. */
export const SUBMIT_LABELS: Readonly<Record<Step['kind'], readonly [idle: string, busy: string]>> = {
  'sign-in': ['Sign in', 'Signing in…'],
  'sign-up': ['Create account', 'Creating account…'],
  'sign-up-code': ['Create account', 'Creating account…'],
  forgot: ['Send code', 'Sending…'],
  reset: ['Reset password', 'Resetting…'],
  'mailbox-code': ['Continue', 'Signing in…'],
  'google-link': ['Continue', 'Signing in…']
}

export function stepWords(
  step: Step,
  { onboarding, ownKey }: { readonly onboarding: boolean; readonly ownKey: boolean }
): { readonly title: string; readonly intro: ReactNode } {
  const description = ownKey
    ? 'AI is running on your own API key. You can still sign in or create a free account: Pelliwick AI takes over when you remove the key in Subscription.'
    : 'AI summaries and Write with AI run on the Pelliwick AI service. Sign in or create a free account, then explore Pro member and Ultra member in Subscription.'
  switch (step.kind) {
    case 'sign-in':
      return onboarding
        ? {
            title: 'Sign in to Pelliwick',
            intro: 'Sign in to unlock AI summaries, drafted replies and cross-device sync.'
          }
        : { title: 'Sign in to Pelliwick AI', intro: description }
    case 'sign-up':
      return onboarding
        ? {
            title: 'Create your Pelliwick account',
            intro: 'Create a free Pelliwick account to start using AI summaries, drafted replies and sync.'
          }
        : { title: 'Create a Pelliwick AI account', intro: description }
    case 'sign-up-code':
    case 'mailbox-code':
      return {
        title: 'Check your email',
        intro: (
          <>
            Enter the {AI_CODE_DIGITS}-digit code we sent to <Address>{step.email}</Address>{' '}
            {step.kind === 'sign-up-code' ? 'to finish creating your account.' : 'to sign in.'}
          </>
        )
      }
    case 'forgot':
      return {
        title: 'Reset your password',
        intro: 'Enter your account’s email and we’ll send you a code to choose a new password.'
      }
    case 'reset':
      return {
        title: 'Choose a new password',
        intro: (
          <>
            Enter the code we sent to <Address>{step.email}</Address> and choose a new password. Your other devices will
            be signed out.
          </>
        )
      }
    case 'google-link':
      return {
        title: 'Use Google with your account',
        intro: (
          <>
            An account for <Address>{step.email}</Address> already exists. Enter its password once, and Continue with
            Google signs in to it from then on.
          </>
        )
      }
  }
}
