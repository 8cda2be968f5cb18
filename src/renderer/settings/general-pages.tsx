import { SettingsCard, SettingsRow, SettingsSelect } from '../kit/settings-widgets.tsx'
import { Radio, Switch } from '../kit/switch.tsx'
import { useApp } from '../state/app.ts'
import { systemSummaryLanguage, TARGET_LANGUAGES } from '../state/languages.ts'
import { isSummaryLanguageSetting, type Prefs } from '../state/preferences.ts'
import { saveSetting } from '../store/preferences.ts'

const LAYOUTS: readonly {
  readonly value: Prefs['listLayout']
  readonly title: string
  readonly description: string
}[] = [
  {
    value: 'list',
    title: 'List View',
    description: 'One line per email: the sender, the first line of its AI summary, and the time.'
  },
  {
    value: 'card',
    title: 'Card View',
    description: 'A card per email, with its subject and the whole AI summary.'
  }
]

export function NotificationSettings() {
  const notifies = useApp(({ prefs }) => prefs.notifyNewMail)
  return (
    <SettingsCard>
      <SettingsRow
        title="Notify me about new mail"
        description="While Pelliwick is in the background, new inbox mail shows a desktop notification. Clicking it opens the email."
        control={(names) => (
          <Switch
            {...names}
            checked={notifies}
            onChange={({ target }) => saveSetting({ notifyNewMail: target.checked })}
          />
        )}
      />
    </SettingsCard>
  )
}

export function InboxSettings() {
  const layout = useApp(({ prefs }) => prefs.listLayout)
  return (
    <fieldset>
      <legend className="sr-only">Email list layout</legend>
      <SettingsCard>
        {LAYOUTS.map(({ value, title, description }) => (
          <SettingsRow
            key={value}
            title={title}
            description={description}
            control={(names) => (
              <Radio
                {...names}
                name="list-layout"
                checked={layout === value}
                onChange={() => saveSetting({ listLayout: value })}
              />
            )}
          />
        ))}
      </SettingsCard>
    </fieldset>
  )
}

export function SafetySettings() {
  const loads = useApp(({ prefs }) => prefs.loadRemoteImages)
  return (
    <SettingsCard>
      <SettingsRow
        title="Load remote images"
        description="Turning this off blocks tracking pixels but hides images hosted online. You can still show them in one email."
        control={(names) => (
          <Switch
            {...names}
            checked={loads}
            onChange={({ target }) => saveSetting({ loadRemoteImages: target.checked })}
          />
        )}
      />
    </SettingsCard>
  )
}

export function LanguageSettings() {
  const language = useApp(({ prefs }) => prefs.summaryLanguage)
  return (
    <SettingsCard>
      <SettingsRow
        title="Summary language"
        description="Summaries, schedules, link labels and translations use this language; with Auto, translations follow the system. Existing summaries keep theirs until you regenerate them."
        control={(names) => (
          <SettingsSelect
            {...names}
            style={{ maxWidth: 220 }}
            value={language}
            onChange={({ target: { value } }) => {
              if (isSummaryLanguageSetting(value)) saveSetting({ summaryLanguage: value })
            }}
          >
            <option value="system">System ({systemSummaryLanguage()})</option>
            <option value="auto">Auto: match each email</option>
            {TARGET_LANGUAGES.map((name) => (
              <option key={name}>{name}</option>
            ))}
          </SettingsSelect>
        )}
      />
    </SettingsCard>
  )
}
