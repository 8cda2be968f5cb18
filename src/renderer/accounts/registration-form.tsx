/*
 * Lets the user enter their own OAuth app registration for one provider, or go back to the
 * built-in one. `RegistrationForm` fills its fields from the current settings, and both of its
 * actions pass through `send`, which calls the bridge and then hands the returned list and a
 * message to `onSaved`. `ProviderSettings` puts the same form on a card for the sign-in step. The
 * fields are copied when the form mounts, so later settings don't refill a form that is already
 * open.
 */
import { type FormEvent, useState } from 'react'
import type { OAuthClientSettings, OAuthConfigInput } from '../../bridge/accounts.ts'
import type { OAuthProvider } from '../../shared/providers.ts'
import { ErrorNote } from '../kit/error-note.tsx'
import { ProviderIcon } from '../kit/provider-icon.tsx'
import { SettingsCard, SettingsField } from '../kit/settings-widgets.tsx'
import { cardField, linkButton, pillPrimary, pillTinted } from '../kit/styles.ts'
import { getBridge } from '../state/bridge.ts'
import { useRequest } from '../state/use-request.ts'
import { BRAND } from './add-account-step.ts'

const REGISTRATION_HINT: Readonly<Record<OAuthProvider, string>> = {
  gmail: 'An OAuth client registered in Google Cloud as a Desktop app.',
  outlook: 'A public desktop app registered in Microsoft Entra, with IMAP and SMTP permissions.'
}

/**
 * Shown as placeholders, so they are not sent when the field is left empty.
 */
const CLIENT_ID_EXAMPLE: Readonly<Record<OAuthProvider, string>> = {
  gmail: '1234567890-abc123.apps.googleusercontent.com',
  outlook: 'Application (client) ID'
}

interface RegistrationFormProps {
  readonly settings: OAuthClientSettings
  /** Gets both providers' new settings, and the sentence that says what has been done. */
  readonly onSaved: (list: readonly OAuthClientSettings[], message: string) => void
  /**
   * Without it the form has no Cancel button, as on the card below.
   */
  readonly onCancel?: () => void
  readonly autoFocus?: boolean
}

/** The app registration that the program shows to Google or Microsoft: the user's own, in place of the built-in one. */
export function RegistrationForm({ settings, onSaved, onCancel, autoFocus = false }: RegistrationFormProps) {
  const { provider, source, hasClientSecret } = settings
  const brand = BRAND[provider]
  // True where the client ID was set by the user or the environment. For another source the form
  // starts with an empty ID and the tenant `common`, so the built-in registration isn't offered
  // for editing.
  const editable = source === 'settings' || source === 'environment'
  const [clientId, setClientId] = useState(editable ? settings.clientId : '')
  // Starts empty even when a secret is stored, because the settings tell whether there is one
  // through `hasClientSecret`; the placeholder carries that news to the user.
  const [clientSecret, setClientSecret] = useState('')
  const [tenant, setTenant] = useState(editable ? settings.tenant : 'common')
  // Gets no callback, unlike in `PasswordStep`, so a save locks this form without reporting busy
  // to a parent.
  const { busy, error, run } = useRequest()

  // Shared by saving and restoring. `onSaved` runs after the bridge has answered, so its message
  // isn't shown for a request that failed; the fallback text goes to `run` for that case.
  const send = (input: Omit<OAuthConfigInput, 'provider'>, message: string, fallback: string) =>
    void run(async () => onSaved(await getBridge().accounts.setOAuthConfig({ provider, ...input }), message), fallback)

  const save = (event: FormEvent) => {
    event.preventDefault()
    // An empty secret is left out rather than sent as an empty string, which is what "leave blank
    // to keep" rests on. With " abc " as the ID, `common` as the tenant and no secret, the input
    // is clientId "abc" and tenant "common". The tenant goes along for Gmail too, though its form
    // has no field for it.
    send(
      { clientId: clientId.trim(), tenant, ...(clientSecret && { clientSecret }) },
      'Sign-in settings saved.',
      'Could not save sign-in settings.'
    )
  }

  // Save is disabled while the ID is blank, so an empty ID isn't sent by that route. The restore
  // button sends exactly that, and the empty ID is how the request asks for the built-in
  // registration. The button is there only when the source is `settings`, the case in which
  // something saved can be undone.
  return (
    <form noValidate onSubmit={save} className="flex flex-col gap-4">
      <fieldset disabled={busy} className="flex flex-col gap-4">
        <SettingsField label={`${brand} client ID`} hint={REGISTRATION_HINT[provider]}>
          <input
            placeholder={CLIENT_ID_EXAMPLE[provider]}
            autoComplete="off"
            spellCheck={false}
            // biome-ignore lint/a11y/noAutofocus: asked for by the button that opens the form.
            autoFocus={autoFocus}
            value={clientId}
            onChange={({ target }) => setClientId(target.value)}
            className={cardField}
          />
        </SettingsField>
        {provider === 'gmail' ? (
          <SettingsField label="Google client secret (if supplied)">
            <input
              type="password"
              aria-label="Google client secret"
              placeholder={
                source === 'settings' && hasClientSecret
                  ? 'Saved securely · leave blank to keep'
                  : 'Optional desktop client secret'
              }
              autoComplete="off"
              value={clientSecret}
              onChange={({ target }) => setClientSecret(target.value)}
              className={cardField}
            />
          </SettingsField>
        ) : (
          <SettingsField
            label="Microsoft tenant"
            hint="Use “common” for personal and work accounts, or your organization’s tenant ID."
          >
            <input
              placeholder="common"
              spellCheck={false}
              value={tenant}
              onChange={({ target }) => setTenant(target.value)}
              className={cardField}
            />
          </SettingsField>
        )}
      </fieldset>
      <ErrorNote error={error} />
      <div className="flex flex-wrap items-center gap-2">
        <button type="submit" disabled={busy || clientId.trim() === ''} className={pillPrimary}>
          {busy ? 'Saving…' : `Save ${brand} settings`}
        </button>
        {onCancel && (
          <button type="button" disabled={busy} className={pillTinted} onClick={onCancel}>
            Cancel
          </button>
        )}
        {source === 'settings' && (
          <button
            type="button"
            disabled={busy}
            className={`${linkButton} ml-auto`}
            onClick={() =>
              send(
                { clientId: '' },
                `${brand} sign-in uses Pelliwick’s registration again.`,
                'Could not restore sign-in settings.'
              )
            }
          >
            Use Pelliwick sign-in
          </button>
        )}
      </div>
    </form>
  )
}

/** The form on a card of its own, for a sign-in that can't start without it. */
export function ProviderSettings({ settings, onSaved }: Pick<RegistrationFormProps, 'settings' | 'onSaved'>) {
  // Passes neither `onCancel` nor `autoFocus`: there is nothing to return to without these
  // settings, and the focus is left to the address field of the sign-in form.
  return (
    <SettingsCard className="flex flex-col gap-4 py-4">
      <div className="flex items-center gap-3">
        <ProviderBadge provider={settings.provider} />
        <h4 className="font-semibold">{BRAND[settings.provider]} sign-in</h4>
      </div>
      <RegistrationForm settings={settings} onSaved={onSaved} />
    </SettingsCard>
  )
}

/**
 * Exported so that other views can show the same round icon.
 */
export function ProviderBadge({ provider }: { readonly provider: OAuthProvider }) {
  return (
    <span className="grid size-8 shrink-0 place-items-center rounded-full bg-surface">
      <ProviderIcon kind={provider} size={18} />
    </span>
  )
}
