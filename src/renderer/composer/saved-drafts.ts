import type { SavedDraft } from '../store/saved-draft.ts'
import type { ComposeDraft } from './compose-draft.ts'
import type { ComposeState } from './compose-store.ts'

/** What to keep of the state: the body from before, while the AI is still writing a new one. */
export function recoverableDraft({ draft, ai }: Pick<ComposeState, 'draft' | 'ai'>): ComposeDraft | null {
  return draft && ai.status === 'streaming' && ai.before ? { ...draft, ...ai.before } : draft
}

/** Picked files are too large to write at every key; their names stay. */
export function toSaved({ attachments, missingFiles = [], ...draft }: ComposeDraft): SavedDraft {
  const picked = attachments.filter(({ kind }) => kind === 'file').map(({ filename }) => filename)
  return {
    ...draft,
    attachments: attachments.filter((attachment) => attachment.kind === 'forwarded'),
    unsavedFiles: [...missingFiles, ...picked],
    updatedAt: Date.now()
  }
}

/**
 * Earlier versions left out what they didn't know yet. A send that was never answered may have arrived, once it had
 * its Message-ID.
 */
export function fromSaved({
  updatedAt: _,
  unsavedFiles = [],
  sendingSince,
  messageId,
  ...draft
}: SavedDraft): ComposeDraft {
  return {
    ...draft,
    attachments: draft.attachments ?? [],
    showBcc: draft.showBcc ?? draft.bcc.trim() !== '',
    // Without its files it is another message.
    ...(unsavedFiles.length > 0 ? { missingFiles: unsavedFiles } : messageId !== undefined && { messageId }),
    ...(sendingSince !== undefined && messageId !== undefined && { maybeSent: true })
  }
}

export function isSameDraft(a: ComposeDraft, b: ComposeDraft): boolean {
  const fields = new Set([...Object.keys(a), ...Object.keys(b)]) as Set<keyof ComposeDraft>
  return fields.values().every((field) => a[field] === b[field])
}
