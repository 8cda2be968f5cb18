/*
 * Renders the sections as one table with a body and a heading row for each, or a note when there
 * are none. Sections arrive filtered and sorted, and their order is kept. What is added per row is
 * the sender, whether it is past due or selected, and whether RowWhenNear is told to draw it at
 * once. The menu in a heading acts on its whole section through setTodosDone.
 */
import { CheckCheck, Ellipsis, ListTodo } from 'lucide-react'
import { memo } from 'react'
import { setTodosDone } from '../../insights/todos.ts'
import { EmptyNote } from '../../kit/empty-note.tsx'
import { IconButton } from '../../kit/icon-button.tsx'
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from '../../kit/menu.tsx'
import { toastError } from '../../state/toast-error.ts'
import type { Todo } from '../../store/todo.ts'
import { RowWhenNear } from './row-when-near.tsx'
import { DONE_SECTION } from './todo-listing.ts'
import { TodoRow } from './todo-row.tsx'
import { isPastDue, type TodoSection } from './todo-rules.ts'

/** They fill a window. */
const FIRST_ROWS = 20

const LOADING = { title: 'Loading your schedules…', line: 'Your calendar will be ready in a moment.' }
const NO_MATCH = { title: 'No matching schedules', line: 'Try another search or filter.' }
const NOTHING = {
  title: 'A little room to breathe',
  line: 'Create a schedule or add one from an email to get started.'
}

interface TodoTableProps {
  readonly sections: readonly TodoSection[]
  /** The senders of the to-dos' mails, by mail id. */
  readonly sources: ReadonlyMap<string, string>
  /**
   * Null when no mail is selected. A to-do without a mail has an undefined mailId, which is not
   * strictly equal to null, so such rows are not marked by accident.
   */
  readonly selectedMailId: string | null
  readonly now: number
  /**
   * Matters only while there are no sections. Rows that are already there stay in place during
   * loading.
   */
  readonly loading: boolean
  /**
   * Picks the note for an empty table: true says that nothing matched, false that there is nothing
   * yet.
   */
  readonly filtered: boolean
  readonly onOpen: (mailId: string) => void
  readonly onEdit: (todo: Todo) => void
}

export const TodoTable = memo(function TodoTable({
  sections,
  sources,
  selectedMailId,
  now,
  loading,
  filtered,
  onOpen,
  onEdit
}: TodoTableProps) {
  // Loading is asked before the filter, so that nobody is told that nothing matches while the
  // to-dos are still on their way.
  if (sections.length === 0) return <EmptyTable {...(loading ? LOADING : filtered ? NO_MATCH : NOTHING)} />
  // Counted across the sections and not within each: with 5 to-dos in the first and 30 in the
  // second, all 5 and the next 15 are drawn at once. The set holds the objects themselves, which
  // works because the rows below are made from the same arrays.
  const first = new Set(sections.flatMap(({ todos }) => todos).slice(0, FIRST_ROWS))
  return (
    <div className="relative overflow-x-auto pr-1 pb-6 pl-2">
      <table className="w-full min-w-[800px] table-fixed text-left text-sm">
        <thead className="text-muted text-xs">
          <tr className="*:px-3 *:py-2 *:font-medium">
            <th className="w-[124px]">Status</th>
            <th>Schedule</th>
            <th className="w-[150px]">Due date</th>
            <th className="w-[100px]">Priority</th>
            <th className="w-[160px]">Source</th>
            <th className="w-[80px]">
              <span className="sr-only">Actions</span>
            </th>
          </tr>
        </thead>
        {sections.map((section) => (
          <tbody key={section.key}>
            <tr className="border-line border-t-[0.5px]">
              <th colSpan={6} scope="rowgroup" className="pt-2 pr-2 pl-3">
                <div className="flex h-9 items-center gap-2">
                  <span className="font-semibold">{section.title}</span>
                  <span className="font-normal text-muted tabular-nums">{section.todos.length}</span>
                  {section.key !== DONE_SECTION && <SectionMenu section={section} />}
                </div>
              </th>
            </tr>
            {section.todos.map((todo) => (
              <RowWhenNear key={todo.id} title={todo.title} atOnce={first.has(todo)}>
                <TodoRow
                  todo={todo}
                  source={sources.get(todo.mailId ?? '')}
                  pastDue={isPastDue(todo, now)}
                  selected={todo.mailId === selectedMailId}
                  onOpen={onOpen}
                  onEdit={onEdit}
                />
              </RowWhenNear>
            ))}
          </tbody>
        ))}
      </table>
    </div>
  )
})

/**
 * Left out of the completed section, whose to-dos are done already. The number in the item is the
 * size of the section as it is listed, so a filter or a search narrows what gets marked too.
 */
function SectionMenu({ section: { title, todos } }: { readonly section: TodoSection }) {
  // Taken from the rendered section, so exactly the to-dos counted in the menu are marked. Nothing
  // waits for the result; a failure shows as a toast.
  const ids = todos.map(({ id }) => id)
  return (
    <MenuRoot>
      <MenuTrigger>
        <IconButton label={`${title} options`} size="sm">
          <Ellipsis size={16} />
        </IconButton>
      </MenuTrigger>
      <MenuContent align="start">
        <MenuItem icon={<CheckCheck size={16} />} onSelect={() => void setTodosDone(ids, true).catch(toastError)}>
          Mark all done ({todos.length})
        </MenuItem>
      </MenuContent>
    </MenuRoot>
  )
}

/**
 * Takes the shape of the notes above, so each of them can be spread into it.
 */
function EmptyTable({ title, line }: typeof NOTHING) {
  return (
    <EmptyNote icon={ListTodo} title={title} className="pt-2 pb-10">
      {line}
    </EmptyNote>
  )
}
