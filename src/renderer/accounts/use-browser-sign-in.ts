/*
 * Loads the sign-in settings once on mount, then connects an account through the system's browser.
 * If the provider is configured, the sign-in may start without a click; otherwise the caller gets
 * the settings row as missing and can hand a newer list to takeSettings. start and cancel are
 * separate requests to the bridge, and the one that start made stays open until the main process
 * answers it.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { OAuthClientSettings } from '../../bridge/accounts.ts'
import { isValidEmail } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { OAuthProvider } from '../../shared/providers.ts'
import { getBridge } from '../state/bridge.ts'
import { errorMessage } from '../state/error-message.ts'
import { useRequest } from '../state/use-request.ts'

interface BrowserSignInOptions {
  readonly provider: OAuthProvider
  readonly onConnected: (account: MailAccount) => void
  readonly onBusyChange: (busy: boolean) => void
}

/** A sign-in that happens in the system's browser, while the main process waits for its answer. */
export function useBrowserSignIn({ provider, onConnected, onBusyChange }: BrowserSignInOptions) {
  const [settings, setSettings] = useState<OAuthClientSettings | null>(null)
  const [email, setEmail] = useState('')
  const { busy: waiting, error, setError, run } = useRequest(onBusyChange)
  const startedByItself = useRef(false)
  const demo = getBridge().platform === 'web-demo'

  // Returns the row as well as storing it, because the new state can't be read before the next
  // render and onLoaded has to decide at once.
  const takeSettings = (list: readonly OAuthClientSettings[]): OAuthClientSettings | null => {
    const own = list.find((row) => row.provider === provider) ?? null
    setSettings(own)
    return own
  }

  const start = () => {
    const hint = email.trim()
    if (hint !== '' && !isValidEmail(hint)) {
      setError('Enter a valid email address or leave it blank to choose in the browser.')
      return
    }
    // A blank hint spreads to nothing, so the request then has no email key at all.
    void run(
      async () => onConnected(await getBridge().accounts.connectOAuth({ provider, ...(hint && { email: hint }) })),
      'Could not complete sign-in.'
    )
  }

  /** Whether nothing is waiting any more. The waiting request itself ends with its own words. */
  const cancel = async (): Promise<boolean> => {
    // This call doesn't go through run, so waiting doesn't end here but when the request made by
    // start settles.
    try {
      await getBridge().accounts.cancelOAuth()
      return true
    } catch (failure) {
      setError(errorMessage(failure, 'Could not cancel sign-in.'))
      return false
    }
  }

  // As an effect event it sees the provider and email of the latest render, although the effect
  // that calls it runs only on mount.
  const onLoaded = useEffectEvent((list: readonly OAuthClientSettings[]) => {
    const configured = takeSettings(list)?.configured === true
    // Google's page needs an explanation first, so its sign-in waits for the button.
    if (!configured || demo || provider === 'gmail' || startedByItself.current) return
    startedByItself.current = true
    start()
  })
  const onNotLoaded = useEffectEvent((failure: unknown) =>
    setError(errorMessage(failure, 'Could not load sign-in settings.'))
  )
  useEffect(() => {
    // Once the component is gone, a late answer is dropped. Otherwise it could still open a
    // sign-in that no form is waiting for.
    let left = false
    getBridge()
      .accounts.getOAuthSettings()
      .then(
        (list) => left || onLoaded(list),
        (failure) => left || onNotLoaded(failure)
      )
    return () => {
      left = true
    }
  }, [])

  return {
    demo,
    /** The provider's registration, where one has to be given first. */
    missing: !demo && settings?.configured === false ? settings : null,
    canStart: demo || settings?.configured === true,
    email,
    setEmail,
    waiting,
    error,
    start,
    cancel,
    takeSettings
  }
}
