import { useEffect, useState } from 'react'
import type { MailboxOption } from '../../../bridge/ai-account.ts'
import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'

export interface SignInOptions {
  /** Whether Google can be asked in the browser. */
  readonly google: boolean
  readonly mailboxes: readonly MailboxOption[]
}

/** The ways in without typing that this program has; none until they are read. */
export function useSignInOptions(): SignInOptions {
  const [google, setGoogle] = useState(false)
  const [mailboxes, setMailboxes] = useState<readonly MailboxOption[]>([])
  const connected = useApp(({ accounts }) => accounts.map(({ id, authType }) => `${id}:${authType}`).join())

  // biome-ignore lint/correctness/useExhaustiveDependencies: the answers depend on the connected mailboxes.
  useEffect(() => {
    const { ai } = getBridge()
    let outdated = false
    ai.googleOptions().then(
      ({ available }) => outdated || setGoogle(available),
      (error: unknown) => console.error('[pelliwick] Could not read the Google sign-in options.', error)
    )
    ai.mailboxOptions().then(
      (options) => outdated || setMailboxes(options.available ? options.mailboxes : []),
      (error: unknown) => console.error('[pelliwick] Could not read the mailbox sign-in options.', error)
    )
    return () => {
      outdated = true
    }
  }, [connected])

  return { google, mailboxes }
}
