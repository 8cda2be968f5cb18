/*
 * Shows how mail is spread over the categories and the user's smart labels. Categories appear as
 * one combined bar and as buttons that open the inbox on that tab; labels appear as rows with bars
 * and open the label's view. The counts come ready from the snapshot, and their order in it
 * matters for the label rows. Without labels, the lower half offers to set some up through the
 * same settings tab as "Manage".
 */
import { Plus } from 'lucide-react'
import { SmartLabelIcon } from '../../kit/icons.tsx'
import { LABEL_TONES } from '../../kit/label-colors.ts'
import { FOCUS_RING, linkButton, pillTinted } from '../../kit/styles.ts'
import { useUi } from '../../state/ui.ts'
import { barLength } from '../figures/percent.ts'
import type { CategoryStat, LabelStat, SnapshotProps } from '../figures/snapshot.ts'
import { Bar, CARD, CardHeading, CategoryBar, categoryColor, ROW_BUTTON } from './card-parts.tsx'
import { manageLabels, showInbox } from './destinations.ts'

/**
 * Of 8 labels the first 6 in snapshot order get a row; the rest are reached through "Manage".
 */
const LISTED_LABELS = 6

/**
 * The first label's count is the scale for the label bars, so `labels` has to come with the
 * highest count first. In any other order a later row could exceed the scale, and the cut to the
 * listed number would drop busier labels. The `?? 0` satisfies the type, as this branch runs with
 * at least one label.
 */
export function OrganizationCard({ snapshot }: SnapshotProps) {
  const { categories, labels, receivedCount, filteredOutOfPrimaryCount, smartLabeledCount } = snapshot
  return (
    <div className={`${CARD} flex flex-col gap-3 p-4`}>
      <CardHeading
        title="Categories & smart labels"
        subtitle={
          receivedCount > 0
            ? `${filteredOutOfPrimaryCount} of ${receivedCount} sorted out of Primary`
            : 'Mail categories appear as emails arrive'
        }
      />
      <CategoryBar categories={categories} />
      <div className="grid @min-[520px]:grid-cols-3 grid-cols-2 gap-1.5">
        {categories.map((stat) => (
          <CategoryButton key={stat.category} stat={stat} />
        ))}
      </div>
      <div className="border-line border-t-[0.5px] pt-3">
        <div className="mb-1.5 flex items-center justify-between gap-3 text-[13px]">
          <h3 className="font-semibold">Smart labels · {smartLabeledCount} filed</h3>
          <button type="button" className={linkButton} onClick={manageLabels}>
            Manage
          </button>
        </div>
        {labels.length === 0 ? (
          <div className="flex flex-col items-start gap-2.5 text-[13px]">
            <p className="text-muted">
              Smart labels are off by default. Enable starter labels or discover topics with AI.
            </p>
            <button type="button" className={pillTinted} onClick={manageLabels}>
              <Plus aria-hidden size={14} />
              Set up labels
            </button>
          </div>
        ) : (
          labels
            .slice(0, LISTED_LABELS)
            .map((label) => <LabelButton key={label.id} label={label} most={labels[0]?.count ?? 0} />)
        )}
      </div>
    </div>
  )
}

/**
 * The category itself is passed as the inbox tab, so a category has to be a valid `ListTab` too.
 * The unread dot has the image role and a title, which puts the count into the button's name, as
 * in "Updates 1 1 unread". Its negative margin and equal padding widen the hover area without
 * shifting the layout.
 */
function CategoryButton({ stat }: { readonly stat: CategoryStat }) {
  const { category, label, count, unread } = stat
  return (
    <button
      type="button"
      onClick={() => showInbox(category)}
      className={`relative min-w-0 rounded-xl bg-fill/60 px-2.5 py-1.5 text-left transition-colors hover:bg-fill ${FOCUS_RING}`}
    >
      <span className="flex items-center gap-1.5 text-ink-secondary text-xs">
        <span
          aria-hidden
          style={{ background: categoryColor(stat) }}
          className="size-2 shrink-0 rounded-full forced-color-adjust-none"
        />
        <span className="truncate">{label}</span>
      </span>{' '}
      <span className="flex items-center gap-1.5 pl-3.5 font-semibold tabular-nums">
        {count}{' '}
        {unread > 0 && (
          <span role="img" title={`${unread} unread`} className="-m-1 p-1">
            <span className="block size-1.5 rounded-full bg-accent-ink forced-color-adjust-none" />
          </span>
        )}
      </span>
    </button>
  )
}

/**
 * The count column is as wide as the digits of the highest count plus one: for 120 that is `4ch`.
 * All rows get the same `most`, so their bars end at the same place whatever their own count.
 */
function LabelButton({
  label: { id, name, color, count },
  most
}: {
  readonly label: LabelStat
  readonly most: number
}) {
  // Destructuring throws if `color` has no entry in `LABEL_TONES`, so a new label color needs its
  // tone there first.
  const { stroke } = LABEL_TONES[color]
  return (
    <button
      type="button"
      onClick={() => useUi.getState().setView({ kind: 'label', labelId: id })}
      className={`flex h-8 items-center gap-2.5 text-[13px] ${ROW_BUTTON}`}
    >
      <SmartLabelIcon size={17} color={stroke} />
      <span className="min-w-0 flex-1 truncate">{name}</span>{' '}
      <Bar length={barLength(count, most, 12)} color={stroke} className="@min-[420px]:block hidden h-1 w-1/3" />
      <span style={{ minWidth: `${String(most).length + 1}ch` }} className="text-right font-medium tabular-nums">
        {count}
      </span>
    </button>
  )
}
