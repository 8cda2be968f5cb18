import { useRequest } from '../../state/use-request.ts'
import { useAccountFlow } from './account-flow.ts'
import { ignoreCancellation } from './quick-sign-ins.ts'

export interface FormAction {
  /** What is wrong with the input. While there is something, nothing is sent. */
  readonly problem?: string | null
  readonly request: () => Promise<void>
}

export type AccountForm = ReturnType<typeof useAccountForm>

/** How every form of the account submits: check, then one request at a time, and its refusal in the problem line. */
export function useAccountForm() {
  const { busy: submitting, error, setError, run } = useRequest()
  // Whichever card has started it. The code it may still ask for can be typed meanwhile.
  const signingIn = useAccountFlow(({ running, step }) => running !== null && step.kind !== 'mailbox-code')
  const busy = submitting || signingIn
  const submit = ({ problem, request }: FormAction): void => {
    if (busy) return
    if (problem) setError(problem)
    else void run(() => request().catch(ignoreCancellation))
  }
  return { busy, submitting, problem: error, setProblem: setError, submit }
}
