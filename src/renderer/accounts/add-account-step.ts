import {
  ADD_ACCOUNT_PROVIDERS,
  isImapProvider,
  isOAuthProvider,
  type OAuthProvider,
  type ProviderKind,
  providerLabel,
  type RealProvider
} from '../../shared/providers.ts'

/** What stands in the provider list, and at the head of the step that it leads to. */
export type ChooserKind = RealProvider | 'school'

export type AddAccountStep =
  | { readonly type: 'choose' }
  | { readonly type: 'school' }
  | { readonly type: 'oauth'; readonly provider: OAuthProvider }
  | { readonly type: 'password'; readonly provider: RealProvider }

export const BRAND: Readonly<Record<OAuthProvider, string>> = { gmail: 'Google', outlook: 'Microsoft' }

/** The provider list: the known ones, then those that need to be told more. */
export const CHOICES: readonly ChooserKind[] = [
  ...ADD_ACCOUNT_PROVIDERS.filter((kind) => kind !== 'imap'),
  'school',
  'imap'
]

export function stepFor(kind: ProviderKind | 'school'): AddAccountStep {
  if (kind === 'demo') return { type: 'choose' }
  if (kind === 'school') return { type: 'school' }
  return isOAuthProvider(kind) ? { type: 'oauth', provider: kind } : { type: 'password', provider: kind }
}

export function chooserLabel(kind: ChooserKind): string {
  if (kind === 'school') return 'School / University mail'
  return kind === 'imap' ? 'IMAP config' : providerLabel(kind)
}

interface StepFrame {
  readonly title: string
  readonly description?: string
  readonly centered: boolean
  /** In place of the cross, where there is something to lose. */
  readonly closeLabel?: string
}

/** How the dialog presents a step. */
export function describe(step: AddAccountStep): StepFrame {
  const welcoming = { title: 'Add Account', centered: true }
  const configuring = { centered: false, closeLabel: 'Cancel' }
  switch (step.type) {
    case 'choose':
      return { ...welcoming, description: 'Choose your email provider to get started' }
    case 'school':
      return {
        ...configuring,
        title: 'School mail',
        description: 'Find your school and connect with its mail settings'
      }
    case 'oauth':
      return { ...welcoming, description: `Sign in with ${BRAND[step.provider]}` }
    case 'password':
      return isImapProvider(step.provider)
        ? { ...configuring, title: 'IMAP Configuration' }
        : { ...welcoming, description: `Connect your ${providerLabel(step.provider)} account` }
  }
}
