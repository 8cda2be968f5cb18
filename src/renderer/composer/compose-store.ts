import { create } from 'zustand'
import type { ComposeAttachment, ComposeDraft } from './compose-draft.ts'

interface ComposeAiState {
  /** While it streams, the body belongs to the AI and not to the user. */
  readonly status: 'idle' | 'streaming' | 'error'
  readonly requestId: string | null
  readonly streamed: string
  readonly error: string | null
  /** The body from before the run, to be put back when it fails. */
  readonly before: Pick<ComposeDraft, 'html' | 'text'> | null
  /** What the run was told, to be put back when it fails. */
  readonly told: string
  /** Stays below what the AI writes. */
  readonly signature: string
}

export const IDLE_AI: ComposeAiState = {
  status: 'idle',
  requestId: null,
  streamed: '',
  error: null,
  before: null,
  told: '',
  signature: ''
}

export interface ComposeState {
  readonly draft: ComposeDraft | null
  readonly ai: ComposeAiState
  /** What is typed for the AI. It stands here as the card goes whenever something takes the reader's place. */
  readonly instruction: string
  readonly layout: 'docked' | 'expanded' | 'minimized'
  /** Rises when the body is replaced from outside the editor, which then loads it. */
  readonly contentVersion: number
}

interface ComposeActions {
  /** Takes the place of any other draft without asking. */
  open(draft: ComposeDraft): void
  close(): void
  update(patch: Partial<Omit<ComposeDraft, 'id'>>): void
  /** What the user typed into the editor. */
  setBody(html: string, text: string): void
  /** A body from elsewhere, for the editor to load. */
  replaceBody(html: string, text: string): void
  setAi(patch: Partial<ComposeAiState>): void
  setInstruction(instruction: string): void
  /** Notes how the sending of a draft stands, which is no change of its message. Answers whether it is the open one. */
  restate(draft: ComposeDraft): boolean
  setLayout(layout: ComposeState['layout']): void
  /** Does nothing when another draft has been opened meanwhile. */
  addAttachments(draftId: string, attachments: readonly ComposeAttachment[]): void
  removeAttachment(id: string): void
  dismissMissingFiles(): void
}

const AT_REST = { ai: IDLE_AI, instruction: '', layout: 'docked' } as const

/** The one message being written, and all that the composer knows about it. */
export const useCompose = create<ComposeState & ComposeActions>()((set, get) => {
  const change = (apply: (draft: ComposeDraft) => ComposeDraft) =>
    set((state) => (state.draft && !isSending(state) ? { draft: revised(state.draft, apply(state.draft)) } : {}))

  return {
    draft: null,
    ...AT_REST,
    contentVersion: 0,

    open: (draft) => set(({ contentVersion }) => ({ draft, ...AT_REST, contentVersion: contentVersion + 1 })),
    close: () => set({ draft: null, ...AT_REST }),
    update: (patch) => change((draft) => withPatch(draft, patch)),
    setBody: (html, text) => change((draft) => ({ ...draft, html, text })),
    replaceBody: (html, text) =>
      set(({ draft, contentVersion }) =>
        draft ? { draft: revised(draft, { ...draft, html, text }), contentVersion: contentVersion + 1 } : {}
      ),
    setAi: (patch) => set(({ ai }) => ({ ai: { ...ai, ...patch } })),
    setInstruction: (instruction) => set({ instruction }),
    restate(draft) {
      const isOpen = get().draft?.id === draft.id
      if (isOpen) set({ draft })
      return isOpen
    },
    setLayout: (layout) => set({ layout }),
    addAttachments: (draftId, added) =>
      change((draft) => (draft.id === draftId && added.length > 0 ? withAttachments(draft, added) : draft)),
    removeAttachment: (id) =>
      change((draft) => ({ ...draft, attachments: draft.attachments.filter((attachment) => attachment.id !== id) })),
    dismissMissingFiles: () => change(({ missingFiles: _, ...draft }) => draft)
  }
})

/** Whether the open draft is on its way; until that has ended, nothing about it may change. */
export function isSending({ draft }: Pick<ComposeState, 'draft'>): boolean {
  return draft?.sendingSince !== undefined
}

/** Whether the body is the user's to change: not while the AI writes it, nor on its way. */
export function isEditable(state: Pick<ComposeState, 'ai' | 'draft'>): boolean {
  return state.ai.status !== 'streaming' && !isSending(state)
}

/** Whether the open draft is only a bar at the moment. */
export function isFoldedAway({ draft, layout }: Pick<ComposeState, 'draft' | 'layout'>): boolean {
  return draft !== null && layout === 'minimized'
}

const WHAT_ARRIVES = ['accountId', 'to', 'cc', 'bcc', 'subject', 'html', 'text', 'attachments'] as const

/** A corrected message must not pass for the first: its receivers' servers would drop it as a repeat. */
function revised(before: ComposeDraft, after: ComposeDraft): ComposeDraft {
  if (WHAT_ARRIVES.every((field) => before[field] === after[field])) return after
  const { messageId: _, ...corrected } = after
  return corrected
}

/** A thread id means something to its own account alone. */
function withPatch(draft: ComposeDraft, patch: Partial<ComposeDraft>): ComposeDraft {
  const patched = { ...draft, ...patch }
  if (patched.accountId === draft.accountId) return patched
  const { gmailThreadId: _, ...moved } = patched
  return moved
}

function withAttachments(draft: ComposeDraft, added: readonly ComposeAttachment[]): ComposeDraft {
  const { missingFiles = [], ...rest } = draft
  const missing = missingFiles.filter((name) => added.every(({ filename }) => filename !== name))
  return {
    ...rest,
    attachments: [...draft.attachments, ...added],
    ...(missing.length > 0 && { missingFiles: missing })
  }
}
