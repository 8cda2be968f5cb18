/*
 * Shows the heading and count of the table, with a filter and a switch between the to-do lists. It
 * holds no state: both controls report a complete choice of list and filter to the caller, which
 * passes the new one back down.
 */
import { Segmented } from '../../kit/segmented.tsx'
import { Select } from '../../kit/select.tsx'
import { pillTinted } from '../../kit/styles.ts'
import { optionsOf } from '../capitalized.ts'
import { TODO_LISTS, type TodoChoice } from './todo-listing.ts'
import type { TodoFilter } from './todo-rules.ts'

/**
 * The order here is the order in the menu.
 */
const FILTERS: readonly { readonly value: TodoFilter; readonly label: string }[] = [
  { value: 'all', label: 'All schedules' },
  { value: 'today', label: 'Due today' },
  { value: 'overdue', label: 'Overdue' },
  { value: 'unscheduled', label: 'To Schedule' },
  { value: 'suggested', label: 'Suggested Done' }
]

interface ListHeadingProps {
  /**
   * The number of to-dos left after filter and search, not the total.
   */
  readonly count: number
  readonly choice: TodoChoice
  readonly onChoose: (choice: TodoChoice) => void
}

/** What stands above the table, and chooses what it shows. */
export function ListHeading({ count, choice: { list, filter }, onChoose }: ListHeadingProps) {
  // A new filter keeps the list, but a new list sets the filter back to 'all'. Going from active
  // and 'overdue' to the other list thus doesn't carry 'overdue' along.
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 px-5 pt-4 pb-2">
      <h2 className="font-bold text-base">
        {list === 'active' ? 'Schedules and follow-ups' : 'Completed schedules'}{' '}
        <span className="ml-1 font-normal text-muted tabular-nums">{count}</span>
      </h2>
      <div className="flex flex-wrap gap-2 text-sm">
        <Select
          label="Filter schedules"
          options={FILTERS}
          value={filter}
          onChange={(chosen) => onChoose({ list, filter: chosen })}
          className={pillTinted}
        />
        <Segmented
          small
          label="Schedule list"
          options={optionsOf(TODO_LISTS)}
          value={list}
          onChange={(chosen) => onChoose({ list: chosen, filter: 'all' })}
        />
      </div>
    </div>
  )
}
