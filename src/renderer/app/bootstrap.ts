import { forgetRemovedAccounts } from '../accounts/forget-removed-accounts.ts'
import { refreshAccounts } from '../accounts/refresh-accounts.ts'
import { listenForAgentEvents, loadAgentState } from '../agents/agent-state.ts'
import { serveAgentTools } from '../agents/serve-tools.ts'
import { loadAiAccount } from '../ai-account/load-ai-account.ts'
import { listenForAssistantEvents } from '../assistant/chats.ts'
import { startCalendarSync } from '../calendar/subscriptions/keep-feeds-fresh.ts'
import { startDraftPersistence } from '../composer/draft-persistence.ts'
import { listenForRefusedCopies } from '../composer/sending/after-sending.ts'
import { listenForDraftEvents } from '../composer/writing/ai-draft.ts'
import { startAutoDigests } from '../insights/digests/auto-digests.ts'
import { startReplyDrafts } from '../reply-drafts/start-reply-drafts.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { errorMessage } from '../state/error-message.ts'
import type { Prefs } from '../state/preferences.ts'
import { toastError } from '../state/toast-error.ts'
import { listenForUpdateEvents, loadUpdateState } from '../state/updates.ts'
import { db } from '../store/database.ts'
import { applyPrefsOnceLoaded } from '../store/preferences.ts'
import { recategorizeCache } from '../store/recategorize-cache.ts'
import { startBackfill } from '../sync/backfill.ts'
import { followMovedMail } from '../sync/follow-moves.ts'
import { finishHeldMoves } from '../sync/move-messages.ts'
import { syncAll } from '../sync/sync-all.ts'
import { refreshUnasked, syncSentFolders } from '../sync/sync-folders.ts'
import { startSyncSchedule } from '../sync/sync-schedule.ts'
import { listenForAppCommands } from './commands/desktop-commands.ts'
import { trackFullScreen } from './full-screen.ts'
import { markGraphicsCard } from './graphics-card.ts'

const LOAD_FAILED = 'Could not load your data.'

/** Starts the page in order and answers what ends it. */
export async function bootstrap(loadingPrefs: Promise<Prefs>): Promise<() => void> {
  const bridge = getBridge()
  const { desktop } = bridge.system
  const { setPlatform, setAi, setReady, setStartFailure } = useApp.getState()
  setPlatform(bridge.platform)

  // Listening comes before loading, so that nothing pushed meanwhile is lost.
  const stops = [
    listenForDraftEvents(),
    listenForAssistantEvents(),
    listenForAppCommands(),
    bridge.ai.onAccountChange(setAi),
    startAutoDigests(),
    followMovedMail(),
    listenForUpdateEvents(),
    listenForAgentEvents(),
    listenForRefusedCopies(),
    trackFullScreen(desktop)
  ]
  void markGraphicsCard(desktop)
  stops.push(applyPrefsOnceLoaded(loadingPrefs))

  // Mail doesn't wait for the AI service; only the welcome screen does.
  void loadAiAccount()

  // All of it settles before a failure is reported, or the first sync would see no accounts.
  const loads = await Promise.allSettled([loadingPrefs, refreshAccounts(), loadUpdateState(), loadAgentState()])
  const failed = loads.find((load) => load.status === 'rejected')
  if (!failed) await forgetRemovedAccounts()
  try {
    stops.push(await startDraftPersistence())
    if (failed) throw failed.reason
  } catch (error) {
    toastError(error, LOAD_FAILED)
    setStartFailure(errorMessage(error, LOAD_FAILED))
  }
  // Before the first sync, which would still find their mail where it was.
  await finishHeldMoves().catch((error: unknown) => {
    console.error('[pelliwick] Could not finish the moves of the last run.', error)
  })
  setReady(true)
  stops.push(serveAgentTools())
  stops.push(startCalendarSync())
  stops.push(startReplyDrafts())

  let stopped = false
  const syncing = startSyncing()
  void syncing.finally(() => {
    if (!stopped) stops.push(startBackfill())
  })
  stops.push(startSyncSchedule(refreshUnasked))

  return () => {
    stopped = true
    for (const stop of stops) stop()
  }
}

/** The first look at all inboxes, once cached mail is filed by the present rules. */
async function startSyncing(): Promise<void> {
  try {
    await recategorizeCache(db)
  } catch (error) {
    console.error('[pelliwick] Could not file cached mail under the current categories.', error)
  }
  try {
    await syncAll()
    // Older mail may come meanwhile.
    void syncSentFolders()
  } catch (error) {
    console.error('[pelliwick] The first sync did not finish.', error)
  }
}
