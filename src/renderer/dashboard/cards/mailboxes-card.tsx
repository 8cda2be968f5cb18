/*
 * Lists the connected mailboxes with their counts, the time of their last sync and a bar that
 * compares how much each has received. The card works out the highest received count once and
 * hands it to the rows, so that their bars share one scale. A row opens its account's view, and
 * without mailboxes a note takes the list's place.
 */
import { ChevronRight, Inbox, type LucideIcon, Plus, Reply, Sparkles } from 'lucide-react'
import { providerLabel } from '../../../shared/providers.ts'
import { Badge } from '../../kit/badge.tsx'
import { EmptyNote } from '../../kit/empty-note.tsx'
import { ProviderIcon } from '../../kit/provider-icon.tsx'
import { pillTinted, rowSeparator } from '../../kit/styles.ts'
import { useUi } from '../../state/ui.ts'
import { barLength } from '../figures/percent.ts'
import type { MailboxStat, SnapshotProps } from '../figures/snapshot.ts'
import { dotted, formatRelativeSync } from '../words.ts'
import { Bar, CARD, CardHeading, ROW_BUTTON, TwoLines } from './card-parts.tsx'
import { addMailbox } from './destinations.ts'

/**
 * The 1 in `Math.max` keeps the scale above zero: with no mailboxes the spread is empty and the
 * maximum would be `-Infinity`, and with mailboxes that have received nothing it would be 0.
 * Counts of 40 and 10 give 40.
 */
export function MailboxesCard({ snapshot: { mailboxes }, now }: SnapshotProps & { readonly now: number }) {
  const most = Math.max(1, ...mailboxes.map(({ received }) => received))
  return (
    <div className={`${CARD} flex flex-col gap-2 p-4 pb-2`}>
      <CardHeading title="Managed mailboxes" count={mailboxes.length}>
        <button type="button" className={`text-[13px] ${pillTinted}`} onClick={addMailbox}>
          <Plus aria-hidden size={14} />
          Add mailbox
        </button>
      </CardHeading>
      {mailboxes.length === 0 ? (
        <EmptyNote icon={Inbox} title="No mailboxes connected" className="flex-1 py-8">
          Add Gmail, Outlook, iCloud, QQ, 163, or any IMAP mailbox to start tracking your overview.
        </EmptyNote>
      ) : (
        <ul>
          {mailboxes.map((mailbox) => (
            <li key={mailbox.account.id} className={`py-1 ${rowSeparator}`}>
              <MailboxButton mailbox={mailbox} most={most} now={now} />
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

interface MailboxButtonProps {
  readonly mailbox: MailboxStat
  /** What the busiest mailbox has received. */
  readonly most: number
  /**
   * Passed down from the pane, so that the rows word their sync times against the same moment.
   */
  readonly now: number
}

/**
 * The grid has three columns: icon, address, figures. In a container of up to 420px the figures
 * move to a row of their own below the address, starting at the second column. The bar also starts
 * there, so it lines up with the text and not with the icon.
 */
function MailboxButton({ mailbox, most, now }: MailboxButtonProps) {
  const { account, received, unread, summarized, waitingReplies, lastSyncAt } = mailbox
  return (
    <button
      type="button"
      onClick={() => useUi.getState().setView({ kind: 'account', accountId: account.id })}
      className={`grid grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-x-3 gap-y-2 py-2.5 ${ROW_BUTTON}`}
    >
      <span className="grid size-9 place-items-center rounded-xl border-[0.5px] border-line bg-glass">
        <ProviderIcon kind={account.provider} size={19} />
      </span>
      <TwoLines
        title={account.email}
        subtitle={dotted(providerLabel(account.provider), formatRelativeSync(lastSyncAt, now))}
      />{' '}
      <span className="@max-[420px]:col-span-2 @max-[420px]:col-start-2 flex items-center gap-2">
        <Badge>
          {received}
          <span className="sr-only"> received</span>
        </Badge>{' '}
        {unread > 0 && <Badge tone="accent">{unread} unread</Badge>}{' '}
        <SmallFigure icon={Sparkles} count={summarized} what="AI summarized" className="@min-[520px]:flex" />{' '}
        <SmallFigure icon={Reply} count={waitingReplies} what="AI replies waiting" className="@min-[620px]:flex" />
        <ChevronRight aria-hidden size={16} className="ml-auto text-faint" />
      </span>
      <Bar length={barLength(received, most, 8)} color="var(--accent)" className="col-span-2 col-start-2 h-[3px]" />
    </button>
  )
}

interface SmallFigureProps {
  readonly icon: LucideIcon
  readonly count: number
  readonly what: string
  /** Says from which width on it shows. */
  readonly className: string
}

/**
 * The span is `hidden` until the container-query class from the caller turns it into a flex box,
 * so a caller that passes no such class would never see it. A count of 0 renders nothing at any
 * width. The icon says nothing to a screen reader, hence the hidden words after the number.
 */
function SmallFigure({ icon: Icon, count, what, className }: SmallFigureProps) {
  if (count === 0) return null
  return (
    <span
      title={`${count} ${what}`}
      className={`hidden items-center gap-1 text-muted text-xs tabular-nums ${className}`}
    >
      <Icon aria-hidden size={13} />
      {count}
      <span className="sr-only"> {what}</span>
    </span>
  )
}
