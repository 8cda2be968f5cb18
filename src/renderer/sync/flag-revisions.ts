import type { MailFlags } from '../../shared/mail-message.ts'

/**
 * Which flags were changed here and when, counted in revisions. Who asks a server for mail notes the revision
 * right before; what was changed after it, or is still being written, wins over the answer.
 */
let revision = 0

/** By message: the last revision that touched it. */
const changedIn = new Map<string, number>()
/** By message: how many writes to the server have not ended. */
const writing = new Map<string, number>()
/** By message and flag: the revision that set it last, the only one whose failure may set it back. */
const setIn = new Map<string, number>()

export function currentFlagRevision(): number {
  return revision
}

export function flagsChangedSince(id: string, since: number): boolean {
  return (changedIn.get(id) ?? 0) > since
}

export function hasPendingFlags(id: string): boolean {
  return writing.has(id)
}

/** Begins a write that concerns these messages. Answers its revision. */
export function beginFlagWrite(ids: readonly string[]): number {
  revision++
  for (const id of ids) {
    changedIn.set(id, revision)
    writing.set(id, (writing.get(id) ?? 0) + 1)
  }
  return revision
}

export function endFlagWrite(ids: readonly string[]): void {
  for (const id of ids) {
    const others = (writing.get(id) ?? 0) - 1
    if (others > 0) writing.set(id, others)
    else writing.delete(id)
  }
}

export function noteFlagSet(id: string, flag: keyof MailFlags, write: number): void {
  setIn.set(flagKey(id, flag), write)
}

/** Whether no later write has set the same flag. */
export function isLastFlagWrite(id: string, flag: keyof MailFlags, write: number): boolean {
  return setIn.get(flagKey(id, flag)) === write
}

function flagKey(id: string, flag: keyof MailFlags): string {
  return `${id}\0${flag}`
}
