/*
 * Leads a student from a school search to an account that is added over IMAP and SMTP. SchoolStep
 * holds the state, and most else is worked out from it on each render: school and address give the
 * settings, either shipped ones or those of a lookup, and settings, address and login give the
 * user name. The parts below only draw what they are handed and report back through callbacks.
 * Changes flow downwards: a new search text drops the school and the address, and a new address
 * drops login, password and error.
 */
import { type FormEvent, type ReactNode, useEffect, useMemo, useState } from 'react'
import { isValidEmail, nameFromEmail } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { OAuthProvider } from '../../shared/providers.ts'
import type { SchoolMailConfig } from '../../shared/school-mail-config.ts'
import { findSchoolMailConfig, matchesSchoolEmail, type School } from '../../shared/schools.ts'
import { ErrorNote } from '../kit/error-note.tsx'
import { SettingsField } from '../kit/settings-widgets.tsx'
import { fieldClass, INNER_FOCUS_RING, linkButton, pillTinted, primaryButton, rowSeparator } from '../kit/styles.ts'
import { getBridge } from '../state/bridge.ts'
import { useRequest } from '../state/use-request.ts'
import { BRAND } from './add-account-step.ts'
import { PasswordField } from './password-field.tsx'
import { SchoolConfigCard } from './school-config-card.tsx'
import { searchSchools } from './school-search.ts'
import { resolveSchoolUsername } from './school-username.ts'
import { STEP, STEP_SCROLL_AREA, StepHeader } from './step-header.tsx'
import { type Lookup, useSchoolLookup } from './use-school-lookup.ts'

interface SchoolStepProps {
  readonly onBack: () => void
  readonly onAdded: (account: MailAccount) => void
  readonly onBusyChange: (busy: boolean) => void
  readonly onUseManual: () => void
  readonly onUseOAuth: (provider: OAuthProvider) => void
}

/** What is only good for the address that stands in its field. */
const NOTHING_TYPED = { password: '', login: '', showsServers: false }

/** Finds a student's mail servers by the school's name and the address. */
export function SchoolStep({ onBack, onAdded, onBusyChange, onUseManual, onUseOAuth }: SchoolStepProps) {
  const [query, setQuery] = useState('')
  const [school, setSchool] = useState<School | null>(null)
  const [email, setEmail] = useState('')
  // One object, so that a single assignment resets it all; whoever changes one field must spread
  // the others.
  const [typed, setTyped] = useState(NOTHING_TYPED)
  const { busy: adding, error, setError, run } = useRequest()

  const address = email.trim()
  // An address below the school's domain counts too, such as one at alum.stanford.edu for
  // stanford.edu.
  const matches = school !== null && matchesSchoolEmail(school, address)
  const shipped = school ? findSchoolMailConfig(school, address) : undefined
  // The last argument is false where shipped settings exist, as these need no lookup, and while
  // the account is being added.
  const { lookup, start } = useSchoolLookup(school, email, !shipped && !adding)
  // Settings that a lookup found go before shipped ones.
  const config = lookup?.status === 'found' ? lookup.config : shipped
  // Stays undefined until everything the template needs is there: '%LOGIN%' with a blank login
  // gives nothing, while '%EMAILADDRESS%' needs only a valid address.
  const username = config && resolveSchoolUsername(config.username, address, typed.login)
  // The search and address fields are locked by `adding` alone, so the address can still be
  // changed while a lookup runs.
  const busy = adding || lookup?.status === 'searching'
  // May hold an empty string or undefined, so use it only as a condition. As it is a const,
  // TypeScript carries its checks over to `config` and `username` in submit.
  const canAdd = matches && config?.authentication === 'password' && username && typed.password !== '' && !busy

  useEffect(() => {
    onBusyChange(busy)
    // Runs before each new report and when the step goes away, so the parent is not left busy by a
    // step that is gone. A parent that passes a new function on every render gets a false and a
    // fresh report each time; keep the function stable.
    return () => onBusyChange(false)
  }, [busy, onBusyChange])

  // Runs on each keystroke in the address field. A password typed for one address must not go to
  // the servers of another, so it is dropped together with the login.
  const changeEmail = (text: string) => {
    setEmail(text)
    setTyped(NOTHING_TYPED)
    setError(null)
  }
  // Serves two callers. Typing in the search passes null and the text, which brings the results
  // back; picking a school passes it with its name, which then stands in the search field. Either
  // way an address meant for the former school is cleared.
  const choose = (chosen: School | null, text: string) => {
    setSchool(chosen)
    setQuery(text)
    changeEmail('')
  }

  const submit = (event: FormEvent) => {
    // Otherwise the browser would send the form itself and load the page anew.
    event.preventDefault()
    // Holds even if a submit does not come from the button, and tells TypeScript that settings and
    // user name are there.
    if (!canAdd) return
    const { imap, smtp } = config
    // The address is the trimmed one, while the password goes out exactly as typed, since spaces
    // may belong to it.
    const account = { email: address, displayName: nameFromEmail(address), password: typed.password }
    // If `add` fails, onAdded is not reached, and the step stays with its fields filled for
    // another try.
    void run(
      async () => onAdded(await getBridge().accounts.add({ ...account, provider: 'imap', username, imap, smtp })),
      'Could not connect your school mailbox.'
    )
  }

  // What stands below the search follows the state: results without a school, then the address
  // field, then either the settings with their sign-in or the lookup card. PasswordField has the
  // address as its key, so each change of address mounts a new one and nothing it holds itself is
  // carried over. At the bottom, the error of a failed lookup goes before that of a failed attempt
  // to add the account.
  return (
    <form noValidate aria-label="School mail setup" onSubmit={submit} className={`gap-3 ${STEP}`}>
      <div className={`gap-4 ${STEP_SCROLL_AREA}`}>
        <StepHeader kind="school" onBack={onBack} disabled={busy} />
        <SettingsField label="School name, abbreviation or domain">
          <input
            type="search"
            aria-label="Search schools"
            placeholder="e.g. MIT, 浙江大学, ox.ac.uk"
            // biome-ignore lint/a11y/noAutofocus: the step was opened to search.
            autoFocus
            disabled={adding}
            value={query}
            onChange={({ target }) => choose(null, target.value)}
            className={fieldClass}
          />
        </SettingsField>
        {school ? (
          <>
            <SchoolName school={school} className="rounded-2xl bg-fill px-4 py-3" />
            {school.domains.length === 0 ? (
              <Notice>
                This school’s email domain is not yet listed. Use manual IMAP configuration with the settings from your
                school’s IT service.
              </Notice>
            ) : (
              <SettingsField label="School email address">
                <input
                  type="email"
                  aria-label="School email address"
                  placeholder={`you@${school.domains[0]}`}
                  autoComplete="email"
                  autoCapitalize="none"
                  autoCorrect="off"
                  spellCheck={false}
                  disabled={adding}
                  value={email}
                  onChange={({ target }) => changeEmail(target.value)}
                  className={fieldClass}
                />
              </SettingsField>
            )}
            {isValidEmail(address) && !matches && (
              <p role="alert" className="text-danger text-sm">
                This email address does not match the selected school. Choose the correct school or use manual
                configuration.
              </p>
            )}
            {config ? (
              <>
                <SchoolConfigCard
                  config={config}
                  login={username ?? missingLogin(address)}
                  open={typed.showsServers}
                  onToggle={() => setTyped({ ...typed, showsServers: !typed.showsServers })}
                />
                <SignIn config={config} disabled={busy} matches={matches} onUseOAuth={onUseOAuth}>
                  {config.username.includes('%LOGIN%') && (
                    <SettingsField
                      label="School login ID"
                      hint="Use the account ID or student number specified by your school, which may differ from the name in your email address."
                    >
                      <input
                        aria-label="School login ID"
                        placeholder="School account ID or student number"
                        autoComplete="username"
                        autoCapitalize="none"
                        autoCorrect="off"
                        spellCheck={false}
                        value={typed.login}
                        onChange={({ target }) => setTyped({ ...typed, login: target.value })}
                        className={fieldClass}
                      />
                    </SettingsField>
                  )}
                  <SettingsField label="Password or authorization code">
                    <PasswordField
                      key={email}
                      placeholder="Password, app password or authorization code"
                      autoComplete="current-password"
                      value={typed.password}
                      onChange={({ target }) => setTyped({ ...typed, password: target.value })}
                    />
                  </SettingsField>
                </SignIn>
              </>
            ) : (
              <LookupCard status={lookup?.status} matches={matches} disabled={busy || !matches} onStart={start} />
            )}
          </>
        ) : (
          <SearchResults query={query} onChoose={(chosen) => choose(chosen, chosen.name)} />
        )}
        <button type="button" disabled={busy} onClick={onUseManual} className={`${linkButton} self-start`}>
          Manual IMAP configuration
        </button>
      </div>
      <ErrorNote error={lookup?.status === 'failed' ? lookup.error : error} />
      <button type="submit" disabled={!canAdd} className={primaryButton}>
        {adding ? 'Checking your mailbox…' : 'Add account'}
      </button>
      <p className="text-center text-muted text-sm">
        Your password is sent only to the mail servers. Both servers are checked before the account is saved.
      </p>
    </form>
  )
}

function missingLogin(address: string): string {
  return isValidEmail(address) ? 'Enter your school login ID below' : 'Enter your school email address'
}

interface SearchResultsProps {
  readonly query: string
  readonly onChoose: (school: School) => void
}

function SearchResults({ query, onChoose }: SearchResultsProps) {
  // A search goes through the whole directory, so it is repeated only when the text changes and
  // not on every render of the step.
  const schools = useMemo(() => searchSchools(query), [query])
  // An empty list has two causes. A blank text gives the invitation to search; anything else says
  // that nothing was found, even "ann@", where no text is left after the "@" to search for.
  if (schools.length === 0) {
    return (
      <p role="status" className="text-muted">
        {query.trim() === ''
          ? 'Search for your school to find its mail settings.'
          : 'No schools found. Try the official name or domain, or use manual configuration.'}
      </p>
    )
  }
  return (
    <ul
      aria-label="School search results"
      className="max-h-56 short:max-h-none shrink-0 overflow-y-auto rounded-2xl bg-fill"
    >
      {schools.map((school) => (
        <li key={school.id} className={rowSeparator}>
          <button
            type="button"
            onClick={() => onChoose(school)}
            className={`w-full rounded-2xl px-4 py-2.5 text-left transition-colors hover:bg-fill ${INNER_FOCUS_RING}`}
          >
            <SchoolName school={school} />
          </button>
        </li>
      ))}
    </ul>
  )
}

/**
 * Made of spans because it also stands inside a button, where block elements such as div are not
 * allowed. The empty default keeps the word "undefined" out of the class list.
 */
function SchoolName({ school, className = '' }: { readonly school: School; readonly className?: string }) {
  const { name, country, domains } = school
  return (
    <span className={`block ${className}`}>
      <span className="block font-medium">{name}</span>
      <span className="block text-muted text-sm">
        {country}
        {domains.length > 0 && ` · ${domains.join(', ')}`}
      </span>
    </span>
  )
}

/**
 * The status role lets screen readers announce the text without cutting in on what they are
 * reading.
 */
function Notice({ children }: { readonly children: ReactNode }) {
  return (
    <div role="status" className="flex flex-col items-start gap-3 rounded-2xl bg-fill px-4 py-3">
      {children}
    </div>
  )
}

interface SignInProps {
  readonly config: SchoolMailConfig
  readonly disabled: boolean
  /**
   * Matters for the browser sign-in only; for a password, the submit button checks the match.
   */
  readonly matches: boolean
  readonly onUseOAuth: (provider: OAuthProvider) => void
  /** The fields of a sign-in with a password. */
  readonly children: ReactNode
}

/**
 * The children are handed over for each kind of sign-in but mounted only for a password. A new
 * kind needs a case of its own, or nothing is drawn for it.
 */
function SignIn({ config: { authentication, oauthProvider }, disabled, matches, onUseOAuth, children }: SignInProps) {
  switch (authentication) {
    case 'password':
      // A disabled fieldset locks every control inside it, so the fields need no `disabled` of
      // their own while the step is busy.
      return (
        <fieldset disabled={disabled} className="flex flex-col gap-4">
          {children}
        </fieldset>
      )
    // The button needs a known provider; without one only the text is shown. The callback gets the
    // provider's id, such as "outlook", while the label takes its name from BRAND.
    case 'oauth2':
      return (
        <Notice>
          <p>
            This school requires browser sign-in. Its administrator may need to approve Pelliwick, and the mail
            protocols must be enabled. Configure the existing Google or Microsoft sign-in settings first.
          </p>
          {oauthProvider && (
            <button
              type="button"
              disabled={disabled || !matches}
              className={pillTinted}
              onClick={() => onUseOAuth(oauthProvider)}
            >
              Continue with {BRAND[oauthProvider]}
            </button>
          )}
        </Notice>
      )
    // Offers no control. The submit button stays locked, as it asks for 'password', which leaves
    // the manual configuration.
    case 'unsupported':
      return (
        <Notice>
          This school does not publish a supported IMAP / SMTP sign-in method. Check its IT instructions before
          connecting.
        </Notice>
      )
  }
}

interface LookupCardProps {
  /**
   * Undefined as long as no lookup has begun for the address.
   */
  readonly status: Lookup['status'] | undefined
  readonly matches: boolean
  readonly disabled: boolean
  readonly onStart: () => void
}

/** Stands where the settings will be. */
function LookupCard({ status, matches, disabled, onStart }: LookupCardProps) {
  return (
    <div className="flex flex-col items-start gap-3 rounded-2xl bg-fill px-4 py-3.5">
      <p role="status">{lookupText(status, matches)}</p>
      <button type="button" disabled={disabled} className={pillTinted} onClick={onStart}>
        {lookupAction(status)}
      </button>
      <p className="text-muted text-sm">Only your email domain is sent to the public settings service.</p>
    </div>
  )
}

/**
 * The status is asked first, and `matches` counts only before a lookup. A failed lookup falls
 * through to the last text; its error stands at the foot of the form.
 */
function lookupText(status: Lookup['status'] | undefined, matches: boolean): string {
  if (status === 'searching') return 'Looking up public mail settings…'
  if (status === 'not-found') {
    return 'No public mail settings were found for this email domain. Use your school’s IT instructions for manual configuration.'
  }
  if (matches && status === undefined) {
    return 'Public mail settings will be looked up automatically for this email domain.'
  }
  return 'There are no verified mail settings for this address yet. Enter your school email address to search public settings.'
}

/**
 * "Retry" covers a failed lookup and one without a result. A found one does not get here, as the
 * settings then take the card's place.
 */
function lookupAction(status: Lookup['status'] | undefined): string {
  if (status === 'searching') return 'Finding settings…'
  return status === undefined ? 'Find mail settings' : 'Retry mail settings lookup'
}
