/*
 * Lets someone enter, check and save an API key of their own, for OpenAI or another provider. The
 * typed values are gathered into one input object on each render; submitting checks it, hands it
 * to the bridge and stores the account that comes back. Only then does the form close and the
 * catching up on summaries begin. A failure shows in the form, or as a toast if the form has gone
 * by then.
 */
import { type FormEvent, useState } from 'react'
import type { OwnKeyInfo } from '../../../bridge/ai-account.ts'
import type { AiKeyProvider, OwnKeyInput } from '../../../shared/own-key.ts'
import {
  aiProviderName,
  MAX_AI_BASE_URL_CHARS,
  MAX_AI_KEY_CHARS,
  MAX_AI_MODEL_CHARS,
  ownKeyAddress,
  ownKeyProblem
} from '../../../shared/own-key.ts'
import { ErrorNote } from '../../kit/error-note.tsx'
import { SettingsField, SettingsSelect } from '../../kit/settings-widgets.tsx'
import { cardField, pillPrimary, pillTinted } from '../../kit/styles.ts'
import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { useRequest } from '../../state/use-request.ts'
import { catchUpOnSummaries } from '../load-ai-account.ts'

/**
 * Both the placeholder and the starting value of the OpenAI model, so that field is already filled
 * unless another model was saved.
 */
const DEFAULT_OPENAI_MODEL = 'gpt-6-luna'
const NOT_SAVED = 'Could not save the key.'

/**
 * The keys double as the option values of the provider select. `satisfies` turns a provider
 * without an entry into a type error, while `as const` keeps the exact keys.
 */
const PROVIDERS = {
  openai: {
    label: 'OpenAI',
    modelHint: 'Any chat model your key can use.',
    modelPlaceholder: DEFAULT_OPENAI_MODEL,
    keyPlaceholder: 'sk-…'
  },
  custom: {
    label: 'Another provider',
    modelHint: 'The model’s ID, as the provider lists it.',
    modelPlaceholder: 'Model ID',
    keyPlaceholder: 'Your key'
  }
} as const satisfies Record<AiKeyProvider, object>

/**
 * For values that must be entered exactly, so the browser is asked not to capitalize, fill in or
 * mark them.
 */
const PLAIN_INPUT = { autoComplete: 'off', autoCapitalize: 'none', spellCheck: false, className: cardField }

interface KeyFormProps {
  readonly saved: OwnKeyInfo | undefined
  readonly onDone: () => void
}

/** The key goes from here to the main process, once, and never comes back. */
export function KeyForm({ saved, onDone }: KeyFormProps) {
  const [provider, setProvider] = useState(saved?.provider ?? 'openai')
  const [baseUrl, setBaseUrl] = useState(saved?.provider === 'custom' ? saved.baseUrl : '')
  // One model for each provider, so switching away and back loses nothing typed. A saved custom
  // model 'm1' gives { openai: DEFAULT_OPENAI_MODEL, custom: 'm1' }; the spread comes last so that
  // a saved OpenAI model replaces the default.
  const [models, setModels] = useState({
    openai: DEFAULT_OPENAI_MODEL,
    custom: '',
    ...(saved && { [saved.provider]: saved.model })
  })
  const [apiKey, setApiKey] = useState('')
  const { busy, error, setError, run, shown } = useRequest()

  const words = PROVIDERS[provider]
  // Parts that don't apply are left out, not sent empty. A key of nothing but spaces gives no
  // apiKey, and a base URL typed earlier stays in the state but is not sent for OpenAI.
  const input: OwnKeyInput = {
    provider,
    model: models[provider],
    ...(provider === 'custom' && { baseUrl }),
    ...(apiKey.trim() !== '' && { apiKey })
  }
  // True only while both provider and address equal the saved ones, so editing the base URL of a
  // saved key takes back the offer to keep it. It changes just the placeholder; ownKeyProblem
  // judges whether the key may be blank.
  const keepsKey = saved?.provider === provider && saved.baseUrl === ownKeyAddress(input)

  const save = async () => {
    const account = await getBridge().ai.setOwnKey(input)
    // Must come before catchUpOnSummaries, which reads the account from the store to see whether
    // AI may be used.
    useApp.getState().setAi(account)
    onDone()
    if (!account.ownKey) return
    useUi.getState().pushToast({ message: `AI now runs on your ${aiProviderName(account.ownKey)} key` })
    catchUpOnSummaries()
  }
  // Thrown on while the form is shown, so that `run` can put the failure into the form's error
  // note. After closing, that note is gone and a toast has to tell it.
  const tellOnceClosed = (failure: unknown) => {
    if (shown.current) throw failure
    toastError(failure, NOT_SAVED)
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    const problem = ownKeyProblem(input, saved ?? null)
    if (problem) setError(problem)
    else void run(() => save().catch(tellOnceClosed), NOT_SAVED)
  }

  return (
    <form ref={showWhole} noValidate onSubmit={submit} className="scroll-my-4 flex flex-col gap-4 py-4">
      <fieldset disabled={busy} className="flex flex-col gap-4">
        <SettingsField label="Provider">
          <span>
            <SettingsSelect
              autoFocus
              value={provider}
              onChange={({ target }) => {
                setProvider(target.value === 'custom' ? 'custom' : 'openai')
                // The error may concern a field that the other provider doesn't have, such as the
                // base URL.
                setError(null)
              }}
            >
              {Object.entries(PROVIDERS).map(([value, { label }]) => (
                <option key={value} value={value}>
                  {label}
                </option>
              ))}
            </SettingsSelect>
          </span>
        </SettingsField>
        {provider === 'custom' && (
          <SettingsField label="Base URL" hint="The provider’s API address, up to but not including /chat/completions.">
            <input
              {...PLAIN_INPUT}
              type="url"
              placeholder="https://api.example.com/v1"
              maxLength={MAX_AI_BASE_URL_CHARS}
              value={baseUrl}
              onChange={({ target }) => setBaseUrl(target.value)}
            />
          </SettingsField>
        )}
        <SettingsField label="Model" hint={words.modelHint}>
          <input
            {...PLAIN_INPUT}
            placeholder={words.modelPlaceholder}
            maxLength={MAX_AI_MODEL_CHARS}
            value={models[provider]}
            onChange={({ target }) => setModels({ ...models, [provider]: target.value })}
          />
        </SettingsField>
        <SettingsField label="API key">
          <input
            {...PLAIN_INPUT}
            type="password"
            placeholder={keepsKey ? 'Saved securely · leave blank to keep' : words.keyPlaceholder}
            maxLength={MAX_AI_KEY_CHARS}
            value={apiKey}
            onChange={({ target }) => setApiKey(target.value)}
          />
        </SettingsField>
      </fieldset>
      <p className="text-muted text-sm">
        Pelliwick tries the key with one small request, then keeps it encrypted on this computer. From then on, the
        email text you summarize, translate or ask about goes straight to the provider, which bills you for each
        request.
      </p>
      <ErrorNote error={error} />
      <div className="flex items-center gap-2">
        <button type="submit" disabled={busy} className={pillPrimary}>
          {busy ? 'Checking…' : 'Check and save'}
        </button>
        <button type="button" disabled={busy} className={pillTinted} onClick={onDone}>
          Cancel
        </button>
      </div>
    </form>
  )
}

/** It opens at the end of a long page, where the field for the key would lie below the edge. */
function showWhole(form: HTMLElement | null): void {
  // 'nearest' scrolls as little as needed, and not at all if the form is in full view. React calls
  // this ref on mounting and, with null, on unmounting. Written inline in the form it would be a
  // new function on each render, and would scroll again with every key typed.
  form?.scrollIntoView({ block: 'nearest' })
}
