import { create } from 'zustand'
import type { MailboxOption } from '../../../bridge/ai-account.ts'

export type Step =
  | { readonly kind: 'sign-in' | 'sign-up' | 'forgot' }
  /** The address is where the code went, or that of the account which exists. */
  | { readonly kind: 'sign-up-code' | 'reset' | 'google-link'; readonly email: string }
  | { readonly kind: 'mailbox-code'; readonly email: string; readonly accountId: string }

/** A way in that needs no typing: a connected mailbox, or Google in the browser. */
export type QuickWay = MailboxOption | 'browser'

export interface AccountFlow {
  readonly step: Step
  readonly email: string
  readonly password: string
  readonly confirmation: string
  readonly code: string
  /** No new code may be asked for before this time. */
  readonly resendAt: number
  /** The quick sign-in under way. It may take minutes, and outlive the card that has started it. */
  readonly running: QuickWay | null
  /** A problem that another screen leaves for the next card. */
  readonly notice: string | null
}

interface AccountFlowActions {
  update(patch: Partial<AccountFlow>): void
  moveTo(step: Step): void
  clear(): void
}

const EMPTY: AccountFlow = {
  step: { kind: 'sign-in' },
  email: '',
  password: '',
  confirmation: '',
  code: '',
  resendAt: 0,
  running: null,
  notice: null
}

const EMPTIES_PASSWORD: readonly Step['kind'][] = ['forgot', 'reset', 'google-link', 'mailbox-code']
const EMPTIES_CONFIRMATION: readonly Step['kind'][] = ['sign-in', 'forgot']

/** The window's one sign-in: settings, dialog and welcome screen show the same step and the same typed texts. */
export const useAccountFlow = create<AccountFlow & AccountFlowActions>()((set) => ({
  ...EMPTY,
  update: (patch) => set(patch),
  moveTo: (step) =>
    set(({ step: left }) => ({
      step,
      code: '',
      ...((EMPTIES_PASSWORD.includes(step.kind) || left.kind === 'reset') && { password: '' }),
      ...(EMPTIES_CONFIRMATION.includes(step.kind) && { confirmation: '' })
    })),
  clear: () => set(EMPTY)
}))
