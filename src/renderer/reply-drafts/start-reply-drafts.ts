import type { AiAccount } from '../../bridge/ai-account.ts'
import { keepTypedReply } from '../composer/keep-typed-reply.ts'
import { forgetOldReplyChecks } from '../insights/replies/reply-queue.ts'
import { replySyncAccountChanged, startReplyDraftSync } from '../insights/replies/sync/sync-schedule.ts'
import { keepTypedWordsWith } from '../insights/replies/typed-words.ts'
import { isInSent } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { db } from '../store/database.ts'
import { onMoved } from '../sync/move-messages.ts'
import { onInboxSynced } from '../sync/sync-all.ts'
import { checkNewMail } from './check-inbox.ts'
import { dropAnsweredDrafts, dropUnwantedReplies } from './drop-answered.ts'

/** Has replies drafted as mail arrives, and keeps them in step with the user's other devices. Returns how to stop. */
export function startReplyDrafts(): () => void {
  /** What an earlier start has left undone is looked at once, but not before it is known whether there is AI. */
  let backlog: 'before-sync' | 'due' | 'done' = 'before-sync'
  const check = () => {
    backlog = useApp.getState().ai === null ? 'due' : 'done'
    void checkNewMail()
  }

  const logFailure = (error: unknown) => console.error('[reply-drafts] could not tidy the queue:', error)
  const tidy = () => {
    dropAnsweredDrafts().catch(logFailure)
  }

  keepTypedWordsWith(keepTypedReply)
  const stops = [
    startReplyDraftSync(),
    onInboxSynced((freshIds) => {
      if (backlog === 'before-sync' || freshIds.length > 0) check()
      else tidy()
    }),
    // What was answered and archived elsewhere leaves no other trace, and Sent often comes after the inbox.
    db.onRowsChanged(({ stored }) => {
      if (stored.some(isInSent)) tidy()
    }),
    onMoved((_accountId, target, mails) => {
      if (target === 'junk' || target === 'trash') dropUnwantedReplies(mails).catch(logFailure)
    }),
    useApp.subscribe(({ ai }, previous) => {
      if (signedInAs(ai) !== signedInAs(previous.ai)) replySyncAccountChanged()
      if (backlog === 'due' && ai !== null) check()
    })
  ]
  forgetOldReplyChecks().catch((error: unknown) => {
    console.error('[reply-drafts] could not tidy the reply checks:', error)
  })
  return () => {
    for (const stop of stops) stop()
  }
}

function signedInAs(ai: AiAccount | null): string | null {
  return ai?.signedIn ? ai.email : null
}
