/*
 * Renders the controls for a filter and the list's layout without keeping any state. Every change
 * goes out through `onChange` as a complete new draft, and the form shows it once the parent
 * passes that draft back in. The chips for tabs and accounts leave their rules to the helpers in
 * `filter-choices.ts`, and the small components below only draw and report clicks.
 */
import type { ReactNode } from 'react'
import type { MailAccount } from '../../shared/mail-account.ts'
import { Segmented } from '../kit/segmented.tsx'
import { SettingsSelect } from '../kit/settings-widgets.tsx'
import { FOCUS_RING } from '../kit/styles.ts'
import {
  CATEGORY_LABELS,
  DATE_RANGE_LABELS,
  type DateRange,
  MAIL_CATEGORIES,
  type MailFilter
} from '../state/mail-filter.ts'
import type { Prefs } from '../state/preferences.ts'
import { accountLabel, toggleAccount, toggleCategory } from './filter-choices.ts'

/** What the user has chosen but not yet applied. */
export interface FilterDraft {
  /**
   * Replaced as a whole at each change, never altered in place.
   */
  readonly filter: MailFilter
  /**
   * Stands beside the filter because it is a preference of the user and not a part of
   * `MailFilter`.
   */
  readonly layout: Prefs['listLayout']
}

interface FilterFormProps {
  readonly draft: FilterDraft
  readonly accounts: readonly MailAccount[]
  /**
   * When false, the accounts section is left out, but the draft's `accountIds` stay as they are.
   */
  readonly showsAccounts: boolean
  /**
   * Has to store the draft it gets: the controls are bound to `draft`, so a change that isn't kept
   * doesn't show.
   */
  readonly onChange: (draft: FilterDraft) => void
}

export function FilterForm({ draft, accounts, showsAccounts, onChange }: FilterFormProps) {
  const { filter, layout } = draft
  // Merges one changed field into the filter and keeps the rest, the layout included. It builds on
  // the draft of this render, so two calls from the same render would not add up: the second would
  // drop what the first changed.
  const change = (patch: Partial<MailFilter>) => onChange({ ...draft, filter: { ...filter, ...patch } })
  // An empty `accountIds` stands for all accounts. With one account chosen, a click on its chip
  // empties the list and so lights up All again. Tabs work the other way: each kept one is listed,
  // and `toggleCategory` refuses to drop the last. The date's cast to `DateRange` holds because
  // the options are the keys of `DATE_RANGE_LABELS`.
  return (
    <div className="flex flex-col gap-3.5">
      <Segmented
        label="Show"
        value={filter.read}
        options={[
          { value: 'all', label: 'All' },
          { value: 'unread', label: 'Unread' }
        ]}
        onChange={(read) => change({ read })}
      />
      <Switch label="To: Me" checked={filter.toMe} onChange={(toMe) => change({ toMe })} />
      <Switch label="Cc: Me" checked={filter.ccMe} onChange={(ccMe) => change({ ccMe })} />
      <Switch
        label="With attachments"
        checked={filter.withAttachments}
        onChange={(withAttachments) => change({ withAttachments })}
      />
      <div className="flex items-center justify-between">
        Date
        <SettingsSelect
          aria-label="Date"
          style={{ width: 160 }}
          value={filter.date}
          onChange={({ target }) => change({ date: target.value as DateRange })}
        >
          {Object.entries(DATE_RANGE_LABELS).map(([value, label]) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </SettingsSelect>
      </div>
      <FilterSection title="Tabs">
        {MAIL_CATEGORIES.map((category) => (
          <Chip
            key={category}
            selected={filter.categories.includes(category)}
            onClick={() => change({ categories: toggleCategory(filter.categories, category) })}
          >
            {CATEGORY_LABELS[category]}
          </Chip>
        ))}
      </FilterSection>
      {showsAccounts && (
        <FilterSection title="Email Accounts">
          <Chip selected={filter.accountIds.length === 0} onClick={() => change({ accountIds: [] })}>
            All
          </Chip>
          {accounts.map((account) => (
            <Chip
              key={account.id}
              title={account.email}
              selected={filter.accountIds.includes(account.id)}
              onClick={() => change({ accountIds: toggleAccount(filter.accountIds, account.id) })}
            >
              {accountLabel(account)}
            </Chip>
          ))}
        </FilterSection>
      )}
      <section>
        <SectionTitle>View by</SectionTitle>
        <Segmented
          label="View by"
          value={layout}
          options={[
            { value: 'list', label: 'List' },
            { value: 'card', label: 'Card' }
          ]}
          onChange={(value) => onChange({ ...draft, layout: value })}
        />
      </section>
    </div>
  )
}

/**
 * Used by `FilterSection` and directly by "View by", whose content is a single control and not a
 * row of chips.
 */
function SectionTitle({ children }: { readonly children: ReactNode }) {
  return <h3 className="mb-1.5 font-semibold text-[12.5px] text-muted">{children}</h3>
}

/**
 * Lets its children wrap onto further lines, since accounts can be many and their names long.
 */
function FilterSection({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section>
      <SectionTitle>{title}</SectionTitle>
      <div className="flex flex-wrap gap-1.5">{children}</div>
    </section>
  )
}

interface ChipProps {
  /**
   * Helps where the visible text is cut off or leaves something out; the account chips put the
   * address here.
   */
  readonly title?: string
  readonly selected: boolean
  readonly onClick: () => void
  readonly children: ReactNode
}

/**
 * A toggle button: `aria-pressed` tells screen readers what the colour tells the eye. It holds no
 * state, so whether one or several chips are selected is up to the caller.
 */
function Chip({ title, selected, onClick, children }: ChipProps) {
  return (
    <button
      type="button"
      title={title}
      aria-pressed={selected}
      onClick={onClick}
      className={`max-w-full truncate rounded-full px-3 py-1 transition-colors ${FOCUS_RING} ${selected ? 'bg-accent text-white' : 'bg-fill hover:bg-fill-strong'}`}
    >
      {children}
    </button>
  )
}

interface SwitchProps {
  readonly label: string
  readonly checked: boolean
  /**
   * Gets the state that is wanted, the opposite of `checked`, and not the one that is shown.
   */
  readonly onChange: (checked: boolean) => void
}

/** A whole row that switches, unlike the switch of the settings. */
function Switch({ label, checked, onChange }: SwitchProps) {
  // The knob keeps the same gap on both sides: at the usual root size the track is 44px wide and
  // the knob 24px, starting 2px in. Moved by 16px it ends at 42px, which again leaves 2px. A
  // change to one of these widths needs the others adjusted.
  return (
    <div className="flex items-center justify-between">
      {label}
      <button
        type="button"
        role="switch"
        aria-checked={checked}
        aria-label={label}
        onClick={() => onChange(!checked)}
        className={`relative h-[22px] w-11 rounded-full transition-colors duration-200 ${FOCUS_RING} ${checked ? 'bg-accent' : 'bg-fill-strong'}`}
      >
        <span
          className={`absolute top-0.5 left-0.5 h-[18px] w-6 rounded-full bg-white shadow-soft transition-transform duration-200 ${checked ? 'translate-x-4' : ''}`}
        />
      </button>
    </div>
  )
}
