import { FOCUS_SYNC_GAP_MS, SYNC_INTERVAL_MS } from '../../../../shared/account-sync.ts'
import { onReplyQueueChange } from '../reply-changes.ts'
import { liftSyncPause, syncReplyDrafts } from './sync-reply-drafts.ts'

const REPLY_SYNC_DELAY_MS = 1500

let delayed: ReturnType<typeof setTimeout> | undefined

/** Syncs now and whenever there may be something new on either side. Returns how to stop. */
export function startReplyDraftSync(): () => void {
  let lastFocusSync = Date.now()
  const onFocus = () => {
    if (Date.now() - lastFocusSync < FOCUS_SYNC_GAP_MS) return
    lastFocusSync = Date.now()
    void syncReplyDrafts()
  }

  void syncReplyDrafts()
  const timer = setInterval(syncReplyDrafts, SYNC_INTERVAL_MS)
  const stopListening = onReplyQueueChange(() => syncReplyDraftsSoon())
  window.addEventListener('focus', onFocus)
  window.addEventListener('online', syncReplyDrafts)
  return () => {
    clearInterval(timer)
    clearTimeout(delayed)
    stopListening()
    window.removeEventListener('focus', onFocus)
    window.removeEventListener('online', syncReplyDrafts)
  }
}

/** What the service said to the last account doesn't hold for this one. */
export function replySyncAccountChanged(): void {
  liftSyncPause()
  syncReplyDraftsSoon(0)
}

function syncReplyDraftsSoon(delay = REPLY_SYNC_DELAY_MS): void {
  clearTimeout(delayed)
  delayed = setTimeout(syncReplyDrafts, delay)
}
