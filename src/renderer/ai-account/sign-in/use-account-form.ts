import { useRequest } from '../../state/use-request.ts'
import { ignoreCancellation } from './quick-sign-ins.ts'

export interface FormAction {
  /** What is wrong with the input. While there is something, nothing is sent. */
  readonly problem?: string | null
  readonly request: () => Promise<void>
}

export type AccountForm = ReturnType<typeof useAccountForm>

/** How every form of the account submits: check, then one request at a time, and its refusal in the problem line. */
export function useAccountForm() {
  const { busy, error, setError, run } = useRequest()
  const submit = ({ problem, request }: FormAction): void => {
    if (busy) return
    if (problem) setError(problem)
    else void run(() => request().catch(ignoreCancellation))
  }
  return { busy, problem: error, setProblem: setError, submit }
}
