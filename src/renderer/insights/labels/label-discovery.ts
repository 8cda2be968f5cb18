/*
 * Replaces the stored labels with topics that the AI finds in a sample of inbox mail, one run at a
 * time. The labels' signature, the AI identity and the account ids are noted first; then come the
 * slow sampling and the request, after which identity and ids are compared again. The swap is the
 * last step, so a condition that fails before it leaves the labels untouched.
 */
import { create } from 'zustand'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { resolveSummaryLanguage } from '../../state/languages.ts'
import { db } from '../../store/database.ts'
import { labelsSignature } from '../../store/labels.ts'
import { swapLabels } from '../../store/swap-labels.ts'
import { aiIdentity, canUseAi, hasAiAccess, wayToAi } from '../ai-access.ts'
import { sampleMail } from './label-sample.ts'

/** A discovery outlives the settings page that began it. */
export const useLabelDiscovery = create<{ readonly running: boolean }>()(() => ({ running: false }))

/** Has the AI find topics in the inboxes, which then replace all labels. After a failure everything is as it was. */
export async function rebuildSmartLabels(): Promise<void> {
  // No await stands between this test and setting the flag, so two calls can't both get through.
  if (useLabelDiscovery.getState().running) {
    throw new UserFacingError('Label discovery is already running. Please wait for it to finish.')
  }
  useLabelDiscovery.setState({ running: true })
  try {
    await discover()
  } finally {
    useLabelDiscovery.setState({ running: false })
  }
}

async function discover(): Promise<void> {
  const { ai, prefs } = useApp.getState()
  const accountIds = sortedAccountIds()
  insist(hasAiAccess(ai), wayToAi('Sign in to Pelliwick AI to rebuild labels.').text)
  insist(canUseAi(ai), 'Pelliwick AI is unavailable or your AI quota has been reached.')
  insist(accountIds.length > 0, 'Connect an email account and sync your inbox before rebuilding labels.')

  // Read before the slow steps and handed to swapLabels with the answer, so that labels changed in
  // the meantime can be noticed.
  const signature = await labelsSignature(db)
  const mails = await sampleMail(accountIds)
  insist(mails.length > 0, 'Sync your inbox before rebuilding labels. No emails are available yet.')

  const answer = await getBridge().ai.discoverLabels({ mails, language: resolveSummaryLanguage(prefs.summaryLanguage) })

  // `ai` from the start is a snapshot, so the store is asked again after the awaits.
  const { ai: aiNow } = useApp.getState()
  insist(
    canUseAi(aiNow) && aiIdentity(aiNow) === aiIdentity(ai),
    'Your AI account changed or became unavailable. Please try rebuilding labels again.'
  )
  insist(
    sortedAccountIds().join() === accountIds.join(),
    'Your email accounts changed. Please try rebuilding labels again.'
  )
  insist(answer.labels.length > 0, 'AI could not discover any labels. Your existing labels have been kept.')
  const swapped = await swapLabels(db, { ...answer, signature, sampleIds: mails.map(({ id }) => id) })
  insist(swapped, 'Your labels changed while rebuilding. Please try again.')
}

function sortedAccountIds(): readonly string[] {
  const { accounts } = useApp.getState()
  // Sorted, so that the same accounts in another order still join to the same string. The sort
  // works on the array that map made, not on the store's.
  return accounts.map(({ id }) => id).sort()
}

function insist(holds: boolean, otherwise: string): void {
  if (!holds) throw new UserFacingError(otherwise)
}
