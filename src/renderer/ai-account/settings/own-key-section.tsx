/*
 * Shows the settings section for the user's own API key, in one of three states: no key, a saved
 * key, or the form to enter one. The saved key's details come from the app store, and whether the
 * form is open from the inline form hook. Saving and removing both replace the stored account,
 * which moves the section to its next state.
 */
import type { ComponentProps } from 'react'
import type { OwnKeyInfo } from '../../../bridge/ai-account.ts'
import { aiProviderName } from '../../../shared/own-key.ts'
import { confirmAction } from '../../kit/confirm.tsx'
import { SettingsCard, SettingsSection } from '../../kit/settings-widgets.tsx'
import { pillTinted } from '../../kit/styles.ts'
import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { useRequest } from '../../state/use-request.ts'
import { useInlineForm } from '../use-inline-form.ts'
import { revealIfWanted } from './go-to-own-key.ts'
import { KeyForm } from './key-form.tsx'

type Opener = ComponentProps<'button'>

export function OwnKeySection() {
  // Undefined both when no account is known and when the account has no key; either way the row
  // for adding one is shown.
  const saved = useApp(({ ai }) => ai?.ownKey)
  const hasService = useApp(({ hasAiService }) => hasAiService)
  const form = useInlineForm()
  // A saved key gets a note on where the text goes and who bills for it. While the form is open,
  // the description of the choice takes its place, also when a saved key is being changed.
  const words =
    saved && !form.isOpen
      ? {
          note: `The email text you summarize, translate or ask about goes straight from this computer to ${aiProviderName(saved)}, which bills you for each request, automatic summaries included.${hasService ? ' Your Pelliwick AI quota is not used.' : ''}`
        }
      : {
          description: hasService
            ? 'Pelliwick AI needs no setup and includes a free monthly quota. To pay a model provider yourself instead, use its API key.'
            : 'AI runs on a model provider of your choice, with the API key that you get there.'
        }
  return (
    <SettingsSection title="Your Own API Key" {...words}>
      <SettingsCard>
        {form.isOpen && <KeyForm saved={saved} onDone={form.close} />}
        {!form.isOpen && (saved ? <SavedKey ownKey={saved} opener={form.opener} /> : <NoKey opener={form.opener} />)}
      </SettingsCard>
    </SettingsSection>
  )
}

/**
 * The ref runs when the button mounts, which is how goToOwnKey gets the page scrolled to it and
 * the button focused. It stands after the spread so that a ref within `opener` can't replace it.
 */
function NoKey({ opener }: { readonly opener: Opener }) {
  return (
    <div className="flex items-center gap-4 py-3">
      <div className="min-w-0 flex-1">
        <p className="font-medium">Use your own key</p>
        <p className="text-muted text-sm">From OpenAI, or any provider with an OpenAI-compatible API.</p>
      </div>
      <button {...opener} ref={revealIfWanted} type="button" className={pillTinted}>
        Add key
      </button>
    </div>
  )
}

function SavedKey({ ownKey, opener }: { readonly ownKey: OwnKeyInfo; readonly opener: Opener }) {
  const { busy, run } = useRequest()
  const name = aiProviderName(ownKey)
  // Reads the store at the click, so the question tells what follows for the account as it is
  // then. Signed out, with the service there, it says that AI will be off until you sign in to
  // Pelliwick AI or add a key again.
  const remove = async () => {
    const { ai, hasAiService } = useApp.getState()
    const next = ai?.signedIn
      ? 'AI will run on your Pelliwick AI account again.'
      : `AI will be off until you ${hasAiService ? 'sign in to Pelliwick AI or ' : ''}add a key again.`
    // `run` starts only after a yes, so the buttons are not busy while the question is open.
    if (await confirmAction(`Remove your ${name} key from Pelliwick?`, 'Remove', next)) await run(() => removeKey(name))
  }
  return (
    <div className="flex items-center gap-2 py-3">
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium">{name}</p>
        <p className="truncate text-muted text-sm">
          {ownKey.model}
          {ownKey.keyHint && ` · Key ending in ${ownKey.keyHint}`}
        </p>
      </div>
      <button {...opener} type="button" disabled={busy} className={pillTinted}>
        Change
      </button>
      <button type="button" disabled={busy} className={pillTinted} onClick={() => void remove()}>
        Remove
      </button>
    </div>
  )
}

/**
 * Tells a failure itself as a toast, so nothing is thrown to `run`. The name is passed in because
 * the store already holds the account without the old details when the message is made.
 */
async function removeKey(name: string): Promise<void> {
  try {
    useApp.getState().setAi(await getBridge().ai.removeOwnKey())
    useUi.getState().pushToast({ message: `Removed your ${name} key` })
  } catch (error) {
    toastError(error)
  }
}
