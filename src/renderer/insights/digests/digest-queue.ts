import { useApp } from '../../state/app.ts'
import { errorMessage } from '../../state/error-message.ts'
import { toastError } from '../../state/toast-error.ts'
import { useUi } from '../../state/ui.ts'
import { aiSettingsTab, hasAiAccess } from '../ai-access.ts'
import { handleAiQuotaError, isPelliwickQuotaError } from '../ai-quota.ts'
import { runDigest } from './run-digest.ts'

const CONCURRENCY = 2
const DIGEST_WAIT_MS = 60_000

export type DigestStatus = 'idle' | 'digesting' | 'regenerating'

/** Mail ids, in the order of their turns. */
let pending = new Set<string>()
const active = new Set<string>()
const requested = new Set<string>()
const regenerating = new Set<string>()
/** Why background runs have failed, as far as the user has been told. */
const reportedFailures = new Set<string>()
const listeners = new Set<() => void>()
/** Runs while the AI gets too many requests: then only what the user asks for goes out. */
let rest: ReturnType<typeof setTimeout> | undefined

/** What is happening to a mail's summary. */
export function digestStatus(mailId: string): DigestStatus {
  if (regenerating.has(mailId)) return 'regenerating'
  return active.has(mailId) || (pending.has(mailId) && mayRun(mailId)) ? 'digesting' : 'idle'
}

/** Tells whenever the status of some mail may have changed. Returns how to stop. */
export function onDigestQueueChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

/** Has summaries written in the background. A mail that waits already keeps its place. */
export function enqueueDigests(mailIds: readonly string[]): void {
  for (const id of mailIds) if (!active.has(id)) pending.add(id)
  // It may be for another key, which has no need to rest.
  endRest()
}

/** Has the summary of a mail written before all others, because the user asks for it. */
export function summarizeNow(mailId: string): void {
  if (active.has(mailId)) return
  requested.add(mailId)
  pending = new Set([mailId, ...pending])
  advance()
}

/** Has a summary written anew. Without AI it leads to where one gets it. */
export function summarizeAgain(mailId: string): void {
  const { ai } = useApp.getState()
  if (!hasAiAccess(ai)) {
    useUi.getState().openSettings(aiSettingsTab(ai))
  } else if (!active.has(mailId)) {
    reportedFailures.clear()
    regenerating.add(mailId)
    summarizeNow(mailId)
  }
}

/** Resolves when nothing more can be had now, or when that has taken too long. */
export function digestsSettled(): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer)
      stop()
      resolve()
    }
    const look = () => {
      if (active.size === 0) finish()
    }
    const timer = setTimeout(finish, DIGEST_WAIT_MS)
    const stop = onDigestQueueChange(look)
    look()
  })
}

/** What the user asks for always may; the rest waits, also while summaries are switched off. */
function mayRun(mailId: string): boolean {
  return requested.has(mailId) || (rest === undefined && useApp.getState().prefs.autoDigest)
}

function advance(): void {
  for (const id of [...pending].filter(mayRun).slice(0, CONCURRENCY - active.size)) {
    pending.delete(id)
    void run(id)
  }
  for (const listener of [...listeners]) listener()
}

function restUntil(time: number): void {
  clearTimeout(rest)
  rest = setTimeout(endRest, time - Date.now())
}

function endRest(): void {
  clearTimeout(rest)
  rest = undefined
  advance()
}

async function run(mailId: string): Promise<void> {
  active.add(mailId)
  const userRequested = requested.delete(mailId)
  try {
    const waitUntil = await runDigest(mailId, { userRequested, replace: regenerating.has(mailId) })
    if (waitUntil !== undefined) {
      pending = new Set([mailId, ...pending])
      restUntil(waitUntil)
    }
  } catch (error) {
    report(mailId, error, !userRequested)
    // The user was too early, and it waits again with the others.
    if (rest !== undefined) pending.add(mailId)
  } finally {
    active.delete(mailId)
    regenerating.delete(mailId)
    advance()
  }
}

/** A service that is down fails for every mail; the user hears it once. */
function report(mailId: string, error: unknown, background: boolean): void {
  if (background) {
    const reason = isPelliwickQuotaError(error, useApp.getState().ai) ? 'quota' : errorMessage(error, String(error))
    if (reportedFailures.has(reason)) {
      console.error('[digest]', mailId, error)
      return
    }
    reportedFailures.add(reason)
  }
  if (!handleAiQuotaError(error, 'summarize', { background })) toastError(error, 'AI summary failed.')
}
