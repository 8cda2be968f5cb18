import { accountById, useApp } from '../state/app.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { wasReloaded } from '../state/was-reloaded.ts'
import { db, type PelliwickDB } from '../store/database.ts'
import { keepReferences, type OpenReferences, remapDraft } from '../store/remap-references.ts'
import type { ComposeDraft } from './compose-draft.ts'
import { type ComposeState, isSending, useCompose } from './compose-store.ts'
import { fromSaved, isSameDraft, recoverableDraft, toSaved } from './saved-drafts.ts'
import { openWaitingDrafts, openWhenFree } from './waiting-drafts.ts'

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
  // A database that fails now may work in a moment: what is written from here on is kept all the same.
  await restoreDrafts(database).catch((error: unknown) => {
    // Of one that doesn't open at all, start-up tells.
    if (database.isOpen()) toastError(error, 'Could not restore your draft.')
  })
  const stopOpening = openWaitingDrafts()
  const stop = useCompose.subscribe((state, previous) => {
    const write = writeFor(state, previous)
    if (write) queueWrite(write, database)
  })
  const stopFollowing = keepReferences(openDraft)
  const draft = recoverableDraft(useCompose.getState())
  if (draft) queueWrite({ draft, remove: [] }, database)
  return () => {
    stop()
    stopFollowing()
    stopOpening()
  }
}

/** The mail behind the open draft may get another id; its stored copy alone would be written over. */
const openDraft: OpenReferences = {
  mailIds: () => [useCompose.getState().draft?.sourceMailId].filter((id) => id !== undefined),
  follow: (replaced) => useCompose.setState(({ draft }) => (draft ? { draft: remapDraft(draft, replaced) } : {}))
}

/** Resolves when all changes so far are on disk, or could not be written there. */
export function flushDraftPersistence(): Promise<void> {
  return written
}

/** Stores how the sending of a draft stands, whether it is open or not. */
export function storeDraft(draft: ComposeDraft): void {
  if (!useCompose.getState().restate(draft)) queueWrite({ draft, remove: [] }, db)
}

/** The draft is done with, whether it is open or not. */
export function forgetDraft(id: string): void {
  const { draft, close } = useCompose.getState()
  if (draft?.id === id) close()
  queueWrite({ draft: null, remove: [id] }, db)
}

/** The newest opens. Others were on their way or had failed when the page ended, and follow one by one. */
async function restoreDrafts(database: PelliwickDB): Promise<void> {
  const saved = await database.drafts.orderBy('updatedAt').reverse().toArray()
  const openId = useCompose.getState().draft?.id
  for (const record of saved) if (record.id !== openId) openWhenFree(fromSaved(record), announceRestored)
}

function announceRestored({ sourceMailId, missingFiles }: ComposeDraft): void {
  // The mail may be what ended the page before, and would end this one, too.
  if (sourceMailId !== undefined && !wasReloaded()) useUi.getState().selectMail(sourceMailId)
  const todo = missingFiles ? `Attach ${missingFiles.join(', ')} again` : 'Review it'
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
  const gone = before && before.id !== draft?.id && !isSending(previous)
  return { draft, remove: gone ? [before.id] : [] }
}

/** A newer version of the draft that waits takes its place; what was to go with it still goes. */
function queueWrite(write: Write, database: PelliwickDB): void {
  if (waiting?.write.draft && waiting.write.draft.id === write.draft?.id) {
    waiting.write = { draft: write.draft, remove: [...waiting.write.remove, ...write.remove] }
    return
  }
  const entry = { write }
  waiting = entry
  written = written.then(async () => {
    // The letter that was typed shows first: copying a draft with a long quote takes a third of a frame.
    await scheduler.yield()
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
