import { accountById, useApp } from '../state/app.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { wasReloaded } from '../state/was-reloaded.ts'
import { db, type PelliwickDB } from '../store/database.ts'
import { onRowsReplaced, type ReplacedRow, remapDraft } from '../store/remap-gmail-references.ts'
import type { ComposeDraft } from './compose-draft.ts'
import { type ComposeState, useCompose } from './compose-store.ts'
import { fromSaved, isSameDraft, recoverableDraft, toSaved } from './saved-drafts.ts'

interface Write {
  readonly draft: ComposeDraft | null
  /** Ids of drafts whose records go. */
  readonly remove: readonly string[]
}

/** Settles when everything queued so far is written. Writes never run side by side. */
let written: Promise<void> = Promise.resolve()
/** The write that was queued last, as long as it hasn't begun. */
let waiting: { write: Write } | null = null
let failureReported = false

/** Opens what was being written when the page ended, then keeps every change. */
export async function startDraftPersistence(database: PelliwickDB = db): Promise<() => void> {
  await written
  await restoreDraft(database)
  const stop = useCompose.subscribe((state, previous) => {
    const write = writeFor(state, previous)
    if (write) queueWrite(write, database)
  })
  const stopFollowing = onRowsReplaced(followReplacedMail)
  const draft = recoverableDraft(useCompose.getState())
  if (draft) queueWrite({ draft, remove: [] }, database)
  return () => {
    stop()
    stopFollowing()
  }
}

/** The mail behind the open draft may get another id; its stored copy alone would be written over. */
function followReplacedMail(replaced: readonly ReplacedRow[]): void {
  useCompose.setState(({ draft }) => (draft ? { draft: remapDraft(draft, replaced) } : {}))
}

/** Resolves when all changes so far are on disk, or could not be written there. */
export function flushDraftPersistence(): Promise<void> {
  return written
}

/** For a draft that is no longer open but was kept because it was on its way. */
export function forgetSavedDraft(id: string, database: PelliwickDB = db): void {
  queueWrite({ draft: null, remove: [id] }, database)
}

async function restoreDraft(database: PelliwickDB): Promise<void> {
  const { accounts } = useApp.getState()
  const saved = await database.drafts
    .orderBy('updatedAt')
    .reverse()
    .filter(({ accountId }) => accountById(accounts, accountId) !== undefined)
    .first()
  if (!saved || useCompose.getState().draft) return
  useCompose.getState().open(fromSaved(saved))
  // The mail may be what ended the page before, and would end this one, too.
  if (saved.sourceMailId !== undefined && !wasReloaded()) useUi.getState().selectMail(saved.sourceMailId)
  const todo = saved.unsavedFiles?.length ? `Attach ${saved.unsavedFiles.join(', ')} again` : 'Review it'
  useUi.getState().pushToast({ message: `Draft restored. ${todo} before sending.` })
}

/** What a change of the composer means for the stored drafts, if anything. */
function writeFor(state: ComposeState, previous: ComposeState): Write | null {
  const untouched =
    state.draft === previous.draft && state.ai.status === previous.ai.status && state.ai.before === previous.ai.before
  if (untouched) return null
  const draft = recoverableDraft(state)
  const before = recoverableDraft(previous)
  if (draft && before && isSameDraft(draft, before)) return null
  // A draft that makes way for another while it is on its way may yet fail to arrive.
  const keepsPrevious = draft !== null && previous.sending
  return { draft, remove: before && before.id !== draft?.id && !keepsPrevious ? [before.id] : [] }
}

/** A newer version of the draft that waits takes its place; what was to go with it still goes. */
function queueWrite(write: Write, database: PelliwickDB): void {
  if (waiting?.write.draft && waiting.write.draft.id === write.draft?.id) {
    waiting.write = { draft: write.draft, remove: [...waiting.write.remove, ...write.remove] }
    return
  }
  const entry = { write }
  waiting = entry
  written = written.then(() => {
    if (waiting === entry) waiting = null
    return save(entry.write, database)
  })
}

async function save({ draft, remove }: Write, database: PelliwickDB): Promise<void> {
  const { accounts } = useApp.getState()
  try {
    await database.transaction('rw', database.drafts, async () => {
      await database.drafts.bulkDelete([...remove])
      if (draft && accountById(accounts, draft.accountId)) await database.drafts.put(toSaved(draft))
    })
    failureReported = false
  } catch (error) {
    if (!failureReported) toastError(error, 'Could not save your draft.')
    failureReported = true
  }
}
