import type { DigestRequest } from '../../bridge/ai.ts'
import { accountById, currentUser, useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { resolveSummaryLanguage } from '../state/languages.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import type { StoredMessage } from '../store/message-row.ts'
import { getFullMessage } from '../store/messages.ts'
import { saveInsight } from '../store/save-insight.ts'
import { aiSettingsTab, hasAiAccess } from './ai-access.ts'
import { handleAiQuotaError } from './ai-quota.ts'

export type DigestStatus = 'idle' | 'digesting' | 'regenerating'

const running = new Map<string, DigestStatus>()
const listeners = new Set<() => void>()

/** What is happening to a mail's summary. */
export function digestStatus(mailId: string): DigestStatus {
  return running.get(mailId) ?? 'idle'
}

/** Tells whenever the status of some mail may have changed. Returns how to stop. */
export function onDigestQueueChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

/** Has the summary of a mail written, because the user asks for it. */
export function summarizeNow(mailId: string): void {
  void digest(mailId, 'digesting')
}

/** Has a summary written anew. Without AI it leads to where one gets it. */
export function summarizeAgain(mailId: string): void {
  const { ai } = useApp.getState()
  if (hasAiAccess(ai)) void digest(mailId, 'regenerating')
  else useUi.getState().openSettings(aiSettingsTab(ai))
}

async function digest(mailId: string, status: DigestStatus): Promise<void> {
  if (running.has(mailId)) return
  running.set(mailId, status)
  notify()
  try {
    const message = await getFullMessage(db, mailId)
    if (message) await storeDigest(message)
  } catch (error) {
    if (!handleAiQuotaError(error, 'summarize')) toastError(error, 'AI summary failed.')
  } finally {
    running.delete(mailId)
    notify()
  }
}

async function storeDigest(message: StoredMessage): Promise<void> {
  const previous = await db.insights.get(message.id)
  const { insight } = await getBridge().ai.digest(digestRequest(message, await db.labels.toArray()))
  if (previous?.source === 'claude' && insight.source === 'heuristic') {
    throw new Error('Pelliwick AI is not available right now, so the summary was kept.')
  }
  await saveInsight(db, { ...insight, mailId: message.id })
}

function digestRequest(message: StoredMessage, labels: DigestRequest['labels']): DigestRequest {
  const { id, accountId, subject, from, to, date, html, text, hasListUnsubscribe, calendar } = message
  const { accounts, prefs } = useApp.getState()
  const account = accountById(accounts, accountId)
  const user = currentUser(account ? [account] : accounts)
  return {
    mail: {
      ...{ id, subject, from, to, date, hasListUnsubscribe },
      ...(html !== undefined && { html }),
      ...(text !== undefined && { text }),
      ...(calendar && { calendar })
    },
    labels,
    language: resolveSummaryLanguage(prefs.summaryLanguage),
    now: Date.now(),
    userName: user.name || user.email,
    userEmail: user.email,
    userRequested: true
  }
}

function notify(): void {
  for (const listener of [...listeners]) listener()
}
