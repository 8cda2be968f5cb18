import type { SavedDraft } from '../store/saved-draft.ts'

/** A reply to all is a reply. */
export type ComposeMode = SavedDraft['mode']

/** The mail that stands under a reply or forward. It is no part of the body; sending adds it. */
export type QuotedMessage = NonNullable<SavedDraft['quoted']>

/** A file of the forwarded mail. Its bytes never pass through the page. */
export type ForwardedFile = NonNullable<SavedDraft['attachments']>[number]

/** A file that the user picked, pasted or dropped. */
export interface PickedFile {
  readonly id: string
  readonly kind: 'file'
  readonly filename: string
  readonly contentType: string
  readonly size: number
  readonly content: Uint8Array
}

export type ComposeAttachment = PickedFile | ForwardedFile

/**
 * The message being written. Every change makes a new record. The address fields are texts, as the user sees
 * them, and are read when the message is sent.
 */
export interface ComposeDraft extends Omit<SavedDraft, 'showBcc' | 'attachments' | 'unsavedFiles' | 'updatedAt'> {
  readonly showBcc: boolean
  readonly attachments: readonly ComposeAttachment[]
  /** Names of files that the draft lacks until they are attached: a restart has cost it them, or a forward had no room. */
  readonly missingFiles?: readonly string[]
}
