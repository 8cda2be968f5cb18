/*
 * Draws the bar above the calendar: a title that opens a menu of the to-do lists, the search field
 * and the button for a new schedule. It keeps no state of its own; list and search text come in as
 * props, and each choice goes back through a callback.
 */
import { ChevronDown, Plus } from 'lucide-react'
import { AssistantButton } from '../assistant/assistant-button.tsx'
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import { SearchField } from '../kit/search-field.tsx'
import { FOCUS_RING, pillPrimary } from '../kit/styles.ts'
import { capitalized } from './capitalized.ts'
import { TODO_LISTS, type TodoList } from './todos/todo-listing.ts'

interface TodoHeaderProps {
  readonly list: TodoList
  readonly onList: (list: TodoList) => void
  readonly onAdd: () => void
  /**
   * The text as typed. The caller has to hand back what onSearch reports, or the field would not
   * follow the typing.
   */
  readonly search: string
  readonly onSearch: (search: string) => void
  /**
   * True when the pane takes the remaining width: the bar then leaves room for the window controls
   * and shows the assistant button.
   */
  readonly fill: boolean
}

/**
 * The sizes marked with @ go by the width of the surrounding container, not of the window. Up to
 * 580px the label of the add button is left to screen readers and only its plus sign shows.
 */
export function TodoHeader({ list, onList, onAdd, search, onSearch, fill }: TodoHeaderProps) {
  return (
    <header
      className={`drag-region flex h-[68px] shrink-0 items-center gap-2 border-line border-b-[0.5px] px-3 ${fill ? 'pr-window-controls' : ''}`}
    >
      <h1 className="mr-auto">
        <MenuRoot>
          <MenuTrigger>
            <button
              type="button"
              className={`no-drag flex h-10 items-center gap-1 rounded-full px-2 font-bold @max-[340px]:text-base text-xl hover:bg-fill ${FOCUS_RING}`}
            >
              {list === 'active' ? 'Calendar' : 'Done'}
              <ChevronDown aria-hidden size={16} className="text-muted" />
            </button>
          </MenuTrigger>
          <MenuContent align="start">
            {TODO_LISTS.map((each) => (
              <MenuItem key={each} checked={each === list} onSelect={() => onList(each)}>
                {capitalized(each)}
              </MenuItem>
            ))}
          </MenuContent>
        </MenuRoot>
      </h1>
      <SearchField
        label="Search schedules and events"
        placeholder="Search calendar"
        search={search}
        onSearch={onSearch}
        className="min-w-[104px] @min-[581px]:max-w-[clamp(160px,26cqw,300px)] max-w-[180px]"
      />
      <button type="button" title="New schedule" onClick={onAdd} className={`@max-[580px]:px-2.5 ${pillPrimary}`}>
        <Plus aria-hidden size={16} />
        <span className="@max-[580px]:sr-only">New schedule</span>
      </button>
      {fill && <AssistantButton />}
    </header>
  )
}
