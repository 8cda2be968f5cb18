import { useUi } from '../../state/ui.ts'

/** The service's answer when it has mailed a code. */
export interface CodeSent {
  readonly email: string
  readonly resendAfterSeconds: number
}

export function resendTime({ resendAfterSeconds }: CodeSent): number {
  return Date.now() + resendAfterSeconds * 1000
}

export function toastCodeResent({ email }: CodeSent): void {
  useUi.getState().pushToast({ message: `A new code is on its way to ${email}.` })
}
