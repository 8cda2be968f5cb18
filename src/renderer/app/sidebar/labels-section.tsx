/*
 * Lists the user's smart labels as sidebar rows that each switch the view to their label. While
 * there are no labels, or useLabels has no value yet, a single row leading to the label settings
 * stands in, and the plus button in the title goes to the same place.
 */
import { Plus } from 'lucide-react'
import type { SmartLabel } from '../../../shared/insight.ts'
import { useLabels } from '../../insights/labels/use-labels.ts'
import { IconButton } from '../../kit/icon-button.tsx'
import { SmartLabelIcon } from '../../kit/icons.tsx'
import { useCount } from '../../mailbox/use-counts.ts'
import { useUi } from '../../state/ui.ts'
import { SidebarItem, SidebarSection } from './sidebar-item.tsx'

const configure = () => useUi.getState().openSettings('labels')

export function LabelsSection() {
  const labels = useLabels() ?? []
  return (
    <SidebarSection
      title="Smart labels"
      action={
        <IconButton label="Configure smart labels" className="size-7" onClick={configure}>
          <Plus size={17} />
        </IconButton>
      }
    >
      {labels.length === 0 && (
        <SidebarItem icon={<SmartLabelIcon color="currentColor" />} label="Set up smart labels" onClick={configure} />
      )}
      {labels.map((label) => (
        <LabelItem key={label.id} label={label} />
      ))}
    </SidebarSection>
  )
}

function LabelItem({ label: { id, name, color } }: { readonly label: SmartLabel }) {
  // A label missing from the map gives undefined, which SidebarItem turns into 0 and so shows no
  // badge.
  const count = useCount(({ byLabel }) => byLabel.get(id))
  const active = useUi(({ view }) => view.kind === 'label' && view.labelId === id)
  return (
    <SidebarItem
      icon={<SmartLabelIcon color={color} />}
      label={name}
      count={count}
      active={active}
      onClick={() => useUi.getState().setView({ kind: 'label', labelId: id })}
    />
  )
}
