import { type SyntheticEvent, useState } from 'react'
import { AI_LABEL_LIMITS } from '../../../shared/ai-limits.ts'
import { LABEL_COLORS, type SmartLabel } from '../../../shared/insight.ts'
import { ColorSwatches } from '../../kit/color-swatches.tsx'
import { SettingsCard } from '../../kit/settings-widgets.tsx'
import { cardField, pillPrimary } from '../../kit/styles.ts'
import { newId } from '../../state/new-id.ts'
import { toastError } from '../../state/toast-error.ts'
import { db } from '../../store/database.ts'
import { saveSmartLabel } from '../../store/labels.ts'

const EMPTY_DRAFT: Omit<SmartLabel, 'id'> = { name: '', description: '', color: 'pink' }

export function NewLabelForm() {
  const [draft, setDraft] = useState(EMPTY_DRAFT)
  const [saving, setSaving] = useState(false)
  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    const name = draft.name.trim()
    // A second Enter would add the label twice.
    if (name === '' || saving) return
    setSaving(true)
    saveSmartLabel(db, { ...draft, id: newId('label'), name, description: draft.description.trim() })
      .then(() => setDraft(EMPTY_DRAFT), toastError)
      .finally(() => setSaving(false))
  }
  return (
    <SettingsCard>
      <form onSubmit={submit} className="grid grid-cols-[1fr_auto] items-center gap-3 py-4">
        <input
          aria-label="New label name"
          placeholder="Label name"
          required
          value={draft.name}
          maxLength={AI_LABEL_LIMITS.name}
          onChange={({ target }) => setDraft({ ...draft, name: target.value })}
          className={cardField}
        />
        <ColorSwatches colors={LABEL_COLORS} value={draft.color} onChange={(color) => setDraft({ ...draft, color })} />
        <div className="col-span-2 flex items-center gap-3">
          <input
            aria-label="New label description"
            placeholder="What belongs in this label?"
            value={draft.description}
            maxLength={AI_LABEL_LIMITS.description}
            onChange={({ target }) => setDraft({ ...draft, description: target.value })}
            className={cardField}
          />
          <button type="submit" className={pillPrimary}>
            Add label
          </button>
        </div>
      </form>
    </SettingsCard>
  )
}
