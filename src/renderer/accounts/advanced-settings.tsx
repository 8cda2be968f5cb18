/*
 * Shows which app registration each sign-in provider uses and lets the user replace it. The tab
 * loads the list from the bridge once and owns it; each row opens a form, and a save hands the
 * complete new list back up, so all rows are drawn from the same answer. Whether a row is open and
 * what its last save said stay within the row.
 */
import { useEffect, useRef, useState } from 'react'
import type { OAuthClientSettings } from '../../bridge/accounts.ts'
import { ErrorNote } from '../kit/error-note.tsx'
import { SettingsCard, SettingsSection } from '../kit/settings-widgets.tsx'
import { pillTinted, rowSeparator } from '../kit/styles.ts'
import { getBridge } from '../state/bridge.ts'
import { errorMessage } from '../state/error-message.ts'
import { BRAND } from './add-account-step.ts'
import { ProviderBadge, RegistrationForm } from './registration-form.tsx'

const NOTHING_TO_SET_UP =
  'Pelliwick signs in to Google and Microsoft mailboxes with its own app registration, so there is nothing to set up.'
const OWN_REGISTRATION = 'If your organization requires its own registration, use it here.'

/** For organisations that want to see their own app registration when people sign in. */
export function AdvancedSettingsTab() {
  // Empty until loaded and after a failed load; the card is left out then. The description starts
  // with the sentence that nothing needs setting up, since an empty list has no entry with the
  // source "none".
  const [list, setList] = useState<readonly OAuthClientSettings[]>([])
  const [error, setError] = useState<string | null>(null)
  useEffect(() => {
    // Set when the tab is unmounted, so that an answer arriving later changes no state.
    let left = false
    getBridge()
      .accounts.getOAuthSettings()
      .then(
        (settings) => left || setList(settings),
        (failure: unknown) => left || setError(errorMessage(failure, 'Could not load sign-in settings.'))
      )
    return () => {
      left = true
    }
  }, [])

  return (
    <SettingsSection
      title="Mail Sign-in"
      description={
        list.some(({ source }) => source === 'none') ? OWN_REGISTRATION : `${NOTHING_TO_SET_UP} ${OWN_REGISTRATION}`
      }
    >
      <ErrorNote error={error} />
      {list.length > 0 && (
        <SettingsCard>
          {list.map((settings) => (
            <ProviderRow key={settings.provider} settings={settings} onSaved={setList} />
          ))}
        </SettingsCard>
      )}
    </SettingsSection>
  )
}

interface ProviderRowProps {
  readonly settings: OAuthClientSettings
  /**
   * Takes the list of all providers, not just this row's settings, and replaces the tab's state
   * with it.
   */
  readonly onSaved: (list: readonly OAuthClientSettings[]) => void
}

function ProviderRow({ settings, onSaved }: ProviderRowProps) {
  const [open, setOpen] = useState(false)
  // What the last save reported. It shows only while the form is closed.
  const [message, setMessage] = useState('')
  const actionButton = useRef<HTMLButtonElement>(null)
  const brand = BRAND[settings.provider]
  const { status, action } = describeRegistration(settings)

  // Tells closing apart from the first render. Both have open false, but only closing may move the
  // focus, or every row would grab it when the tab appears.
  const wasOpen = useRef(false)
  useEffect(() => {
    // The button isn't in the page while the form is open. Effects run after it has been mounted
    // again, so the ref is filled by now.
    if (wasOpen.current && !open) actionButton.current?.focus()
    wasOpen.current = open
  }, [open])
  const close = () => setOpen(false)
  return (
    <fieldset aria-label={`${brand} sign-in`} className={`py-3.5 ${rowSeparator}`}>
      <div className="flex min-h-9 items-center gap-3">
        <ProviderBadge provider={settings.provider} />
        <div className="min-w-0 flex-1">
          <p className="font-medium">{brand}</p>
          <p className="truncate text-muted text-sm" title={settings.clientId || undefined}>
            {status}
          </p>
        </div>
        {!open && (
          <button
            ref={actionButton}
            type="button"
            aria-label={`${action.replace('…', '')} ${brand} registration`}
            className={pillTinted}
            onClick={() => {
              // Otherwise the message of an earlier save would come back when the form is
              // cancelled.
              setMessage('')
              setOpen(true)
            }}
          >
            {action}
          </button>
        )}
      </div>
      {open ? (
        <div className="pt-4 pb-1">
          <RegistrationForm
            settings={settings}
            autoFocus
            onCancel={close}
            onSaved={(list, done) => {
              // The new list, the message and the closing go together, so the row shows the new
              // status as soon as the form is gone.
              onSaved(list)
              setMessage(done)
              close()
            }}
          />
        </div>
      ) : (
        message && (
          <p role="status" className="pt-2 text-muted text-sm">
            {message}
          </p>
        )
      )}
    </fieldset>
  )
}

interface Registration {
  readonly status: string
  readonly action: string
}

/**
 * Turns the source of a registration into the row's text and button label. The label is also used
 * for the accessible name, without its ellipsis: "Use your own…" becomes "Use your own Google
 * registration", and "Edit" becomes "Edit Google registration".
 */
function describeRegistration({ provider, source, clientId }: OAuthClientSettings): Registration {
  switch (source) {
    case 'application':
      return { status: 'Built in · ready to use', action: 'Use your own…' }
    case 'settings':
      return { status: `Your registration · ${clientId}`, action: 'Edit' }
    case 'environment':
      return { status: `Set by the environment · ${clientId}`, action: 'Edit' }
    // This source also changes the tab's description, which then leaves out the sentence that
    // nothing needs setting up.
    case 'none':
      return { status: `Not set up · add a registration to sign in with ${BRAND[provider]}`, action: 'Set up' }
  }
}
