import { handleAiQuotaError } from '../../insights/ai-quota.ts'
import { DEFAULT_SMART_LABELS } from '../../insights/labels/default-labels.ts'
import { rebuildSmartLabels } from '../../insights/labels/label-discovery.ts'
import { confirmAction } from '../../kit/confirm.tsx'
import { useApp } from '../../state/app.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import { addMissingLabels, deleteSmartLabel } from '../../store/labels.ts'

const WORDS = {
  discover: {
    question: 'Discover Smart Labels?',
    effect:
      'Pelliwick AI will sample your synced inbox emails to create topic labels and file the sampled mail under them.',
    confirm: 'Discover labels',
    done: 'Smart labels created',
    failed: 'Could not discover labels.'
  },
  rebuild: {
    question: 'Rebuild Smart Labels?',
    effect:
      'Pelliwick AI will discover topics again from a sample of your synced inbox emails. This replaces all current Smart Labels, including your edits, removes their old assignments, and labels the sampled emails.',
    confirm: 'Rebuild labels',
    done: 'Labels rebuilt',
    failed: 'Could not rebuild labels.'
  }
} as const

/** Asks first: it costs something, and a rebuild replaces what the user has made. */
export async function offerDiscovery(kind: keyof typeof WORDS): Promise<void> {
  const { question, effect, confirm, done, failed } = WORDS[kind]
  const cost = useApp.getState().ai?.ownKey ? 'This is billed to your own API key.' : 'This uses your AI quota.'
  if (!(await confirmAction(question, confirm, `${effect} ${cost}`))) return
  try {
    await rebuildSmartLabels()
    leaveLabelView()
    useUi.getState().pushToast({ message: done })
  } catch (error) {
    if (!handleAiQuotaError(error, 'labels')) toastError(error, failed)
  }
}

export async function enableDefaultSmartLabels(): Promise<void> {
  try {
    await addMissingLabels(db, DEFAULT_SMART_LABELS)
    useUi.getState().pushToast({ message: 'Default labels added' })
  } catch (error) {
    toastError(error, 'Could not add default labels.')
  }
}

export async function removeLabel(id: string): Promise<void> {
  await deleteSmartLabel(db, id)
  leaveLabelView(id)
}

/** The list must not go on showing a label that has gone: this one, or else any. */
function leaveLabelView(id?: string): void {
  const { view, setView } = useUi.getState()
  if (view.kind === 'label' && (id === undefined || view.labelId === id)) setView({ kind: 'inbox' })
}
