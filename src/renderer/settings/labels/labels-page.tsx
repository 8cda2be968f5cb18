import { RefreshCw } from 'lucide-react'
import { useLabelDiscovery } from '../../insights/labels/label-discovery.ts'
import { useLabels } from '../../insights/labels/use-labels.ts'
import { SparkleIcon } from '../../kit/icons.tsx'
import { SettingsCard, SettingsSection } from '../../kit/settings-widgets.tsx'
import { pillTinted } from '../../kit/styles.ts'
import { db } from '../../store/database.ts'
import { discoveryCount } from '../../store/labels.ts'
import { useLiveQuery } from '../../store/use-live-query.ts'
import { enableDefaultSmartLabels, offerDiscovery } from './label-actions.ts'
import { LabelRow } from './label-row.tsx'
import { NewLabelForm } from './new-label-form.tsx'

export function LabelsSettingsTab() {
  const labels = useLabels()
  const discoveries = useLiveQuery('discoveries', () => discoveryCount(db))
  return (
    <>
      <SettingsSection
        title="My Labels"
        description="Smart Labels stay off until you configure them, keeping AI token usage low. Once added, Pelliwick AI files matching mail automatically based on each label's description."
        action={labels?.length ? <RebuildButton /> : undefined}
      >
        <SettingsCard>
          {labels?.length === 0 && <NoLabels />}
          {/* A discovery gives old ids to new labels; what was typed into the old ones must go. */}
          {labels?.map((label) => (
            <LabelRow key={`${discoveries} ${label.id}`} label={label} />
          ))}
        </SettingsCard>
      </SettingsSection>
      <SettingsSection title="New Label">
        <NewLabelForm />
      </SettingsSection>
    </>
  )
}

function RebuildButton() {
  const running = useLabelDiscovery(({ running }) => running)
  return (
    <button
      type="button"
      disabled={running}
      className={`ml-auto ${pillTinted}`}
      onClick={() => void offerDiscovery('rebuild')}
    >
      <RefreshCw aria-hidden size={14} className={running ? 'animate-spin' : ''} />
      {running ? 'Rebuilding…' : 'Rebuild labels'}
    </button>
  )
}

function NoLabels() {
  const running = useLabelDiscovery(({ running }) => running)
  return (
    <div className="flex flex-col gap-3 py-4">
      <p className="text-muted">
        Smart Labels are off by default to save AI tokens. Create your own label below, add default starter labels, or
        let Pelliwick AI discover topics from your inbox.
      </p>
      <div className="flex flex-wrap gap-2">
        <button type="button" disabled={running} className={pillTinted} onClick={() => void enableDefaultSmartLabels()}>
          Add default labels
        </button>
        <button type="button" disabled={running} className={pillTinted} onClick={() => void offerDiscovery('discover')}>
          <SparkleIcon size={16} />
          {running ? 'Discovering…' : 'Discover with AI'}
        </button>
      </div>
    </div>
  )
}
