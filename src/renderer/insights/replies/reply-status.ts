import { create } from 'zustand'
import type { AccountSyncStatus } from '../../../shared/account-sync.ts'

export type ReplyBusy = 'sending' | 'writing'

interface ReplyDraftsState {
  /** Whether the inbox is being looked through for mail to answer. */
  readonly checking: boolean
  /** By draft. A busy one accepts no other action. */
  readonly busy: Readonly<Record<string, ReplyBusy>>
  /** Drafts that have left. They are never offered again, even if the database couldn't drop them. */
  readonly sent: ReadonlySet<string>
  /** What stopped or limited the last check. */
  readonly problem: string | null
  readonly sync: AccountSyncStatus
}

interface ReplyDraftsActions {
  setChecking(checking: boolean): void
  setBusy(id: string, state: ReplyBusy | null): void
  markSent(id: string): void
  setProblem(problem: string | null): void
  setSync(sync: AccountSyncStatus): void
}

/** What is going on in the queue of replies. None of it outlives the page. */
export const useReplyDrafts = create<ReplyDraftsState & ReplyDraftsActions>()((set) => ({
  checking: false,
  busy: {},
  sent: new Set(),
  problem: null,
  sync: { state: 'off' },

  setChecking: (checking) => set({ checking }),
  setBusy: (id, state) =>
    set(({ busy: { [id]: _, ...others } }) => ({ busy: state ? { ...others, [id]: state } : others })),
  markSent: (id) => set(({ sent }) => ({ sent: new Set(sent).add(id) })),
  setProblem: (problem) => set({ problem }),
  setSync: (sync) => set({ sync })
}))
