/*
 * Collects the address, password and, where needed, server settings for a mailbox, and asks the
 * bridge to add it. The typed values live here, while the provider belongs to the parent, so a
 * change of provider resets the dependent state here and then reports upward. On submit,
 * `buildInput` returns either a request or a sentence; a sentence is shown as the error, and a
 * request goes through `run`, whose `busy` locks the form. `onAdded` gets the new account after
 * the bridge has answered.
 */
import { ChevronDown, ExternalLink } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import type { MailAccount } from '../../shared/mail-account.ts'
import {
  isImapProvider,
  MAX_SENDER_NAME_LENGTH,
  PROVIDER_PRESETS,
  type PresetProvider,
  type RealProvider
} from '../../shared/providers.ts'
import { ErrorNote } from '../kit/error-note.tsx'
import { fieldClass, linkButton, primaryButton, quietButton } from '../kit/styles.ts'
import { getBridge } from '../state/bridge.ts'
import { useRequest } from '../state/use-request.ts'
import { openInBrowser } from '../state/website.ts'
import { GOOGLE_APP_PASSWORD_REASON, GoogleAppPasswordGuide } from './google-guides.tsx'
import { type AccountFields, buildInput } from './new-account.ts'
import { PasswordField } from './password-field.tsx'
import { ProviderPicker } from './provider-picker.tsx'
import { INVALID_SERVERS_MESSAGE, initialServers } from './server-draft.ts'
import { ServerFields } from './server-fields.tsx'
import { BackButton, STEP, STEP_SCROLL_AREA, StepHeader } from './step-header.tsx'

interface PasswordStepProps {
  readonly provider: RealProvider
  /**
   * The parent must pass the new value back as `provider`, because this step keeps no copy of it.
   */
  readonly onProviderChange: (provider: RealProvider) => void
  readonly onBack: () => void
  readonly onAdded: (account: MailAccount) => void
  readonly onBusyChange: (busy: boolean) => void
}

const NO_FIELDS: AccountFields = { email: '', name: '', password: '', username: '' }

/** Adds a mailbox that signs in with a password, an app password or an authorization code. */
export function PasswordStep({ provider, onProviderChange, onBack, onAdded, onBusyChange }: PasswordStepProps) {
  const [fields, setFields] = useState(NO_FIELDS)
  // The initializer runs on mount alone. Later changes of provider reach the servers through
  // `changeProvider`.
  const [servers, setServers] = useState(() => initialServers(provider))
  // A custom IMAP account has no preset, so the section with its servers starts open.
  const [advanced, setAdvanced] = useState(provider === 'imap')
  const { busy, error, setError, run } = useRequest(onBusyChange)
  // Links the password field to the text that explains which password is meant. That text is the
  // hint for a preset IMAP provider and the reason paragraph for Gmail; plain `imap` has neither,
  // so its field gets no `aria-describedby`.
  const reasonId = useId()
  // Builds on the fields of the current render. Two calls in one handler would both start from the
  // same object and the second would undo the first, so changes that belong together go into one
  // patch.
  const change = (patch: Partial<AccountFields>) => setFields({ ...fields, ...patch })

  // Username, servers and error belong to the provider being left, so they are reset. Address,
  // name and password are kept. Going from `imap` to `yahoo`, for instance, clears the login name,
  // loads Yahoo's servers and folds the advanced section.
  const changeProvider = (next: RealProvider) => {
    change({ username: '' })
    setServers(initialServers(next))
    setAdvanced(next === 'imap')
    setError(null)
    onProviderChange(next)
  }

  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    const input = buildInput(provider, fields, servers)
    // A string means that the input was refused, and no request is sent.
    if (typeof input === 'string') {
      setError(input)
      // The message doubles as the signal for this case, so `buildInput` has to return this very
      // constant.
      if (input === INVALID_SERVERS_MESSAGE) {
        // The fields that it speaks of may be folded away, or below the edge of a low window.
        setAdvanced(true)
        // Read now, because `currentTarget` is cleared once the event has been handled, before the
        // frame callback runs.
        const form = event.currentTarget
        // The server fields may not exist until the opened section has been rendered, so the
        // search waits for the next frame. It finds the field by its `aria-label`; if that label
        // changes in `ServerFields`, the focus silently stays where it was.
        requestAnimationFrame(() => form.querySelector<HTMLElement>('[aria-label="IMAP server"]')?.focus())
      }
      return
    }
    // If `add` rejects, `onAdded` is not called and the step stays open with its fields filled in.
    void run(async () => onAdded(await getBridge().accounts.add(input)), 'Could not add the account.')
  }

  // The fieldset disables the inputs in one place while busy, and `contents` keeps it from adding
  // a box to the layout. Submitting needs a non-blank address and a password, for Enter as well as
  // for a click, since a disabled submit button blocks both. Changing the provider remounts the
  // password field through its `key`; the text survives, because it is held here.
  return (
    <form noValidate onSubmit={submit} className={`gap-3 ${STEP}`}>
      <div className={`gap-3 ${STEP_SCROLL_AREA}`}>
        <fieldset disabled={busy} className="contents">
          {isImapProvider(provider) ? (
            <div className="flex items-center gap-2.5">
              <BackButton onBack={onBack} disabled={busy} />
              <ProviderPicker provider={provider} disabled={busy} onChange={changeProvider} />
            </div>
          ) : (
            <StepHeader kind={provider} onBack={onBack} disabled={busy} />
          )}
          <input
            type="email"
            aria-label="Email address"
            placeholder="Email address"
            autoComplete="email"
            // biome-ignore lint/a11y/noAutofocus: the step was opened to be filled in.
            autoFocus
            value={fields.email}
            onChange={({ target }) => change({ email: target.value })}
            className={`${fieldClass} shrink-0`}
          />
          <PasswordField
            // Another provider's password starts hidden.
            key={provider}
            placeholder={passwordPlaceholder(provider)}
            autoComplete="new-password"
            {...(provider !== 'imap' && { 'aria-describedby': reasonId })}
            value={fields.password}
            onChange={({ target }) => change({ password: target.value })}
          />
          {isImapProvider(provider) && provider !== 'imap' && <PasswordHint id={reasonId} provider={provider} />}
          <button
            type="button"
            aria-expanded={advanced}
            onClick={() => setAdvanced(!advanced)}
            className={`${quietButton} self-start`}
          >
            Advanced settings
            <ChevronDown aria-hidden size={15} className={`transition-transform ${advanced ? 'rotate-180' : ''}`} />
          </button>
          {advanced && (
            <>
              <input
                aria-label="Your name"
                placeholder="Your name"
                autoComplete="name"
                maxLength={MAX_SENDER_NAME_LENGTH}
                value={fields.name}
                onChange={({ target }) => change({ name: target.value })}
                className={`${fieldClass} shrink-0`}
              />
              {isImapProvider(provider) && (
                <>
                  <input
                    aria-label="Login username"
                    placeholder="Login username (defaults to email)"
                    autoCapitalize="none"
                    autoCorrect="off"
                    spellCheck={false}
                    value={fields.username}
                    onChange={({ target }) => change({ username: target.value })}
                    className={`${fieldClass} shrink-0`}
                  />
                  <ServerFields servers={servers} onChange={setServers} />
                </>
              )}
            </>
          )}
          {provider === 'gmail' && (
            <>
              <p id={reasonId} className="text-muted text-sm">
                {GOOGLE_APP_PASSWORD_REASON}
              </p>
              <GoogleAppPasswordGuide />
            </>
          )}
        </fieldset>
      </div>
      <ErrorNote error={error} />
      <button
        type="submit"
        disabled={busy || fields.email.trim() === '' || fields.password === ''}
        className={primaryButton}
      >
        {busy ? 'Checking your mailbox…' : 'Add account'}
      </button>
      <p className="text-center text-muted text-sm">Both mail servers are checked before the account is saved.</p>
    </form>
  )
}

/**
 * Three cases: Gmail, the custom `imap` entry, and the preset providers, which share the last
 * text.
 */
function passwordPlaceholder(provider: RealProvider): string {
  if (provider === 'gmail') return '16-letter app password'
  return provider === 'imap' ? 'Password' : 'App password or authorization code'
}

/**
 * Takes `PresetProvider`, which leaves out `imap`, so the lookup finds an entry for whatever the
 * type admits. The help page opens in the browser rather than in this window.
 */
function PasswordHint({ id, provider }: { readonly id: string; readonly provider: PresetProvider }) {
  const { label, passwordHint, passwordHelpUrl } = PROVIDER_PRESETS[provider]
  return (
    <p id={id} className="px-1 text-muted text-sm">
      {passwordHint}{' '}
      <button type="button" className={linkButton} onClick={() => openInBrowser(passwordHelpUrl)}>
        Open {label} settings
        <ExternalLink aria-hidden size={13} />
      </button>
    </p>
  )
}
