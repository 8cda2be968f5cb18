import { useEffect, useId, useState } from 'react'
import { MAX_REPLY_INSTRUCTIONS_CHARS } from '../../../shared/ai-limits.ts'
import { aiSettingsTab, canUseAi, hasAiAccess, wayToAi } from '../../insights/ai-access.ts'
import { openQuotaSubscriptionPrompt } from '../../insights/ai-quota.ts'
import { type ReplyDraftSettings, saveReplySettings } from '../../insights/replies/reply-settings.ts'
import { SettingsCard, SettingsRow, SettingsSelect } from '../../kit/settings-widgets.tsx'
import { linkButton, rowSeparator } from '../../kit/styles.ts'
import { Switch } from '../../kit/switch.tsx'
import { undoAtOnce } from '../../kit/undo-at-once.ts'
import { useApp } from '../../state/app.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { Choices } from './choices.tsx'
import {
  REPLY_LANGUAGE_CHOICES,
  REPLY_LENGTH_CHOICES,
  REPLY_SCOPE_CHOICES,
  REPLY_TONE_CHOICES
} from './reply-choices.ts'
import { useSavedText } from './use-saved-text.ts'

export function ReplySettings({ stored }: { readonly stored: ReplyDraftSettings }) {
  // Controls move at once, and back if the change can't be stored.
  const [settings, setSettings] = useState(stored)
  useEffect(() => setSettings(stored), [stored])
  const change = (patch: Partial<ReplyDraftSettings>) => {
    setSettings({ ...settings, ...patch })
    saveReplySettings(patch).catch((error: unknown) => {
      setSettings(stored)
      toastError(error, 'Could not save the setting.')
    })
  }
  return (
    <SettingsCard>
      <SettingsRow
        title="Draft replies to new mail"
        description="As mail arrives, Pelliwick works out which messages are waiting for your answer and writes a reply to each. Nothing is sent until you send it."
        control={(names) => (
          <Switch
            {...names}
            checked={settings.enabled}
            onChange={({ target }) => change({ enabled: target.checked })}
          />
        )}
      />
      <AiWarning />
      <Choices
        label="Write a draft for"
        choices={REPLY_SCOPE_CHOICES}
        value={settings.scope}
        onChange={(scope) => change({ scope })}
      />
      <Choices label="Tone" choices={REPLY_TONE_CHOICES} value={settings.tone} onChange={(tone) => change({ tone })} />
      <Choices
        label="Length"
        choices={REPLY_LENGTH_CHOICES}
        value={settings.length}
        onChange={(length) => change({ length })}
      />
      <SettingsRow
        title="Language"
        control={(names) => (
          <SettingsSelect
            {...names}
            value={settings.language}
            onChange={({ target }) => change({ language: REPLY_LANGUAGE_CHOICES[target.selectedIndex]?.id ?? 'auto' })}
          >
            {REPLY_LANGUAGE_CHOICES.map(({ id, label }) => (
              <option key={id} value={id}>
                {label}
              </option>
            ))}
          </SettingsSelect>
        )}
      />
      <AboutMe stored={stored.instructions} />
    </SettingsCard>
  )
}

function AiWarning() {
  const ai = useApp(({ ai }) => ai)
  if (canUseAi(ai)) return null
  const { text, action, run } = hasAiAccess(ai)
    ? {
        text: 'Your Pelliwick AI quota is used up, so no replies are being drafted right now.',
        action: 'Upgrade plan',
        run: () => openQuotaSubscriptionPrompt('reply')
      }
    : {
        ...wayToAi('Replies are written by Pelliwick AI. Sign in to have them drafted.'),
        run: () => useUi.getState().openSettings(aiSettingsTab(ai))
      }
  return (
    <div className={`flex items-center gap-4 py-3 text-sm ${rowSeparator}`}>
      <p className="flex-1 text-warning">{text}</p>
      <button type="button" onClick={run} className={linkButton}>
        {action}
      </button>
    </div>
  )
}

function AboutMe({ stored }: { readonly stored: string }) {
  const id = useId()
  const { text, change, flush } = useSavedText(stored, (instructions) => saveReplySettings({ instructions }))
  return (
    <div className="flex flex-col py-3">
      <label htmlFor={id} className="font-medium">
        About you and how you write
      </label>
      <p id={`${id}-hint`} className="text-muted text-sm">
        Anything Pelliwick should keep in mind in every reply. It is given to the AI with each email.
      </p>
      <textarea
        ref={undoAtOnce}
        id={id}
        aria-describedby={`${id}-hint`}
        rows={3}
        dir="auto"
        maxLength={MAX_REPLY_INSTRUCTIONS_CHARS}
        placeholder="I run a small design studio. Address clients by their last name. Never agree to a meeting or a price for me."
        value={text}
        onChange={({ target }) => change(target.value)}
        onBlur={flush}
        className="mt-2 select-text resize-y rounded-xl border border-transparent bg-surface px-3 py-2 placeholder:text-muted focus:border-accent focus:outline-hidden"
      />
      <p className="mt-1.5 flex justify-between text-muted text-xs">
        <span>Saved as you type</span>
        <span className="tabular-nums">{`${text.length}/${MAX_REPLY_INSTRUCTIONS_CHARS}`}</span>
      </p>
    </div>
  )
}
