import type { FolderReference } from '../mailbox/folders.ts'
import { folderKey } from '../store/mail-identity.ts'

/** Never saying it again would read as "all is well". */
const REPEAT_AFTER_MS = 3_600_000

export interface AccountFailure {
  readonly accountId: string
  readonly email: string
  readonly sentence: string
}

/** Decides which failed looks are news: an account that is down for a day must not say so every two minutes. */
export class FailureMemory {
  private readonly awaited = new Set<string>()
  private readonly failing = new Set<string>()
  /** By account. */
  private readonly told = new Map<string, { readonly words: string; readonly at: number }>()

  /** The user waits for the folder's next look, or for the one that is running. */
  await(folder: FolderReference): void {
    this.awaited.add(keyOf(folder))
  }

  isAwaited(folder: FolderReference): boolean {
    return this.awaited.has(keyOf(folder))
  }

  succeeded(folder: FolderReference): void {
    this.awaited.delete(keyOf(folder))
    if (this.failing.delete(keyOf(folder))) this.told.delete(folder.accountId)
  }

  /** Answers whether to tell the user. */
  failed(folder: FolderReference, sentence: string, now: number): boolean {
    const key = keyOf(folder)
    const told = this.told.get(folder.accountId)
    // Servers put the time, or how long they took, into what they say.
    const words = sentence.replace(/\d+/g, '')
    const isKnown = told?.words === words && Math.abs(now - told.at) < REPEAT_AFTER_MS
    // A single look that nobody asked for often fails only because the lid has just been opened.
    const tell = this.awaited.delete(key) || (this.failing.has(key) && !isKnown)
    this.failing.add(key)
    if (tell) this.told.set(folder.accountId, { words, at: now })
    return tell
  }
}

/** One notice for several accounts; those that fail alike share their sentence. */
export function failureNotice(failures: readonly Pick<AccountFailure, 'email' | 'sentence'>[]): string {
  return [...Map.groupBy(failures, ({ sentence }) => sentence)]
    .map(([sentence, alike]) => `${alike.map(({ email }) => email).join(', ')}: ${sentence}`)
    .join('\n')
}

function keyOf({ accountId, folder }: FolderReference): string {
  return folderKey(accountId, folder)
}
