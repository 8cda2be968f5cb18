/*
 * Shows what attentionItems finds as a grid of buttons, or a line saying that nothing waits. The
 * whole card stays away without a managed mailbox, and also while an empty list could just mean
 * that no sync has happened yet. As long as the snapshot counts no waiting AI replies, the heading
 * offers to check the inbox for some; the progress of that check comes from the reply drafts
 * store, not from the snapshot.
 */
import { Check, ChevronRight, MailSearch } from 'lucide-react'
import { useReplyDrafts } from '../../insights/replies/reply-status.ts'
import { Spinner } from '../../kit/spinner.tsx'
import { FOCUS_RING, quietButton } from '../../kit/styles.ts'
import { checkInboxNow } from '../../reply-drafts/check-inbox.ts'
import type { SnapshotProps } from '../figures/snapshot.ts'
import { attentionItems } from './attention-items.ts'
import { CARD, CardHeading, IconChip, TwoLines } from './card-parts.tsx'

export function DashboardAttention({ snapshot }: SnapshotProps) {
  // DashboardHero covers this case with its button for connecting a mailbox.
  if (snapshot.managedMailboxes === 0) return null
  // An item shows even before the first sync; only the claim "All caught up" needs a known sync
  // time.
  const items = attentionItems(snapshot)
  // Before the first sync nobody knows whether something waits.
  if (items.length === 0 && snapshot.lastSyncedAt === undefined) return null
  // In two columns an odd last item takes the full width: of three items the third gets a row to
  // itself, and so does a single one. Below 700px there is one column, and the rule changes
  // nothing.
  return (
    <section aria-label="Needs attention" className={`${CARD} flex flex-col gap-2.5 p-4`}>
      <CardHeading title="Needs attention" count={items.length || undefined}>
        {snapshot.aiRepliesWaiting === 0 && <CheckInboxButton />}
      </CardHeading>
      {items.length === 0 ? (
        <div className="flex items-center gap-3 rounded-2xl bg-fill/60 p-3">
          <IconChip icon={Check} tone="green" />
          <div className="min-w-0">
            <p className="font-medium">All caught up</p>
            <p className="text-[13px] text-muted">
              No unread Primary mail, pending invites, or waiting reply drafts right now.
            </p>
          </div>
        </div>
      ) : (
        <div className="grid @min-[700px]:grid-cols-2 grid-cols-1 gap-2">
          {items.map(({ title, subtitle, action, icon, tone, onClick }) => (
            <button
              key={action}
              type="button"
              onClick={onClick}
              className={`flex items-center gap-3 rounded-2xl bg-fill/60 p-3 text-left transition-colors odd:last:col-span-full hover:bg-fill ${FOCUS_RING}`}
            >
              <IconChip icon={icon} tone={tone} />
              <TwoLines title={title} subtitle={subtitle} />{' '}
              <span className="flex shrink-0 items-center font-medium text-[13px] text-accent-ink">
                <span className="@max-[380px]:sr-only">{action}</span>
                <ChevronRight aria-hidden size={15} />
              </span>
            </button>
          ))}
        </div>
      )}
    </section>
  )
}

function CheckInboxButton() {
  // The flag is shared through the store, so the button shows a running check even if it was drawn
  // anew meanwhile. The click doesn't wait for checkInboxNow: the spinner goes, and the button can
  // be used again, when the flag falls.
  const checking = useReplyDrafts(({ checking }) => checking)
  return (
    <button
      type="button"
      disabled={checking}
      className={`-mx-2 text-[13px] ${quietButton}`}
      onClick={() => void checkInboxNow()}
    >
      {checking ? <Spinner /> : <MailSearch aria-hidden size={15} />}
      {checking ? 'Checking replies…' : 'Check inbox for replies'}
    </button>
  )
}
