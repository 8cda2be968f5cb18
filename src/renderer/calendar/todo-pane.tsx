/*
 * Brings to-dos and calendar events together in one pane: a grid with an overview beside it, and a
 * table below. Search text and choice of list pass through listTodos, whose sections feed the
 * table and, flattened, the grid. Events take the same query but come from the cached
 * subscriptions. The pane owns the date, the view and the draft; a draft that is set opens the
 * editor, and clearing it closes that again.
 */
import { isSameDay } from 'date-fns'
import { useCallback, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import { useTodoSources, useTodos } from '../insights/todos.ts'
import { PANE_LIMITS } from '../kit/pane-widths.ts'
import { ResizeHandle } from '../kit/resize-handle.tsx'
import { plainLetters } from '../mailbox/lookup/plain-letters.ts'
import { useNow } from '../state/clock.ts'
import { useUi } from '../state/ui.ts'
import type { Todo } from '../store/todo.ts'
import type { CalendarView } from './calendar-days.ts'
import { TodoCalendar } from './grid/todo-calendar.tsx'
import { TODOS_CALENDAR, useHiddenIds } from './subscriptions/hidden-calendars.ts'
import { CALENDAR_STALE_MS, logRefreshFailure, refreshStaleCalendars } from './subscriptions/refresh-feeds.ts'
import { TodoHeader } from './todo-header.tsx'
import { ListHeading } from './todos/list-heading.tsx'
import { openSource } from './todos/open-source.ts'
import { type TodoDraft, TodoEditor } from './todos/todo-editor.tsx'
import { listTodos, type TodoChoice } from './todos/todo-listing.ts'
import { TodoOverview } from './todos/todo-overview.tsx'
import { TodoTable } from './todos/todo-table.tsx'
import { useCalendarOccurrences } from './use-occurrences.ts'

const ALL_ACTIVE: TodoChoice = { list: 'active', filter: 'all' }
/**
 * One shared array, so that the memo and the children get the same value on each render while the
 * to-dos load.
 */
const NONE: readonly Todo[] = []

/** The calendar view: the to-dos, which users read as "schedules", and the events of the subscribed calendars. */
export function TodoPane({ fill }: { readonly fill: boolean }) {
  const [choice, setChoice] = useState(ALL_ACTIVE)
  const [search, setSearch] = useState('')
  // Passed as a function, so the clock is read for the first render only.
  const [date, setDate] = useState(Date.now)
  const [view, setView] = useState<CalendarView>('week')
  const [draft, setDraft] = useState<TodoDraft>()
  const width = useUi(({ paneWidths }) => paneWidths.todo)
  const selectedMailId = useUi(({ selectedMailId }) => selectedMailId)
  // Actions are taken without a subscription, so they cause no render.
  const { setPaneWidth } = useUi.getState()
  // This empties the grid alone; table, count and overview still have the to-dos.
  const todosHidden = useHiddenIds().includes(TODOS_CALENDAR)
  const now = useNow()

  // A letter shows in the field at once; table and grid, with perhaps a thousand to-dos, follow.
  const query = useDeferredValue(plainLetters(search.trim()))
  const todos = useTodos()
  const sources = useTodoSources(todos)
  const sections = useMemo(
    () => listTodos(todos ?? NONE, choice, query, sources, now),
    [todos, choice, query, sources, now]
  )
  // Flattened in the order of the sections, so stepping through the mails follows the table from
  // top to bottom.
  const shown = useMemo(() => sections.flatMap((section) => section.todos), [sections])
  const events = useCalendarOccurrences(date, view, query)

  useEffect(() => {
    // Opening the pane downloads feeds older than 15 minutes. Nothing awaits this, so a failure is
    // caught and logged here.
    refreshStaleCalendars(CALENDAR_STALE_MS).catch(logRefreshFailure)
  }, [])
  // Whoever left today's page open finds today's again in the morning.
  const lastNow = useRef(now)
  useEffect(() => {
    // With Monday open, the first tick of Tuesday moves the page to Tuesday; a page left on
    // Thursday stays. The comparison needs the earlier time, so the ref is updated only after it.
    if (!isSameDay(now, lastNow.current) && isSameDay(date, lastNow.current)) setDate(now)
    lastNow.current = now
  }, [now, date])
  // The keys for the next and the previous mail step through those of the to-dos.
  useEffect(() => {
    // To-dos without a mail drop out, and a mail with several to-dos counts once: m1, none, m1, m2
    // becomes m1, m2. A repeated id would make a step stay on the same mail.
    useUi.getState().setVisibleIds([...new Set(shown.flatMap(({ mailId }) => mailId ?? []))])
  }, [shown])

  /** What is new has to show, whatever was filtered or searched for. */
  const create = useCallback((dateTime?: number) => {
    setChoice(ALL_ACTIVE)
    setSearch('')
    // Without a time the draft has no date. The test is for undefined, as 0 is a valid time. The
    // header's button calls this through a wrapper, or its click event would arrive as the time.
    setDraft(dateTime === undefined ? {} : { date: dateTime })
  }, [])
  // Kept the same between renders, like create, so grid and table are not handed a new callback
  // each time.
  const edit = useCallback((todo: Todo) => setDraft({ todo }), [])

  return (
    <section
      aria-label="Calendar"
      data-keyboard-home
      tabIndex={-1}
      style={{ minWidth: PANE_LIMITS.todo.min, ...(!fill && { width }) }}
      className={`@container outline-hidden relative flex flex-col ${fill ? 'flex-1' : 'border-line border-r-[0.5px]'}`}
    >
      <TodoHeader
        list={choice.list}
        onList={(list) => setChoice({ list, filter: 'all' })}
        onAdd={() => create()}
        search={search}
        onSearch={setSearch}
        fill={fill}
      />
      <div className="min-h-0 flex-1 overflow-y-auto">
        <div className="flex h-[clamp(420px,62vh,680px)] border-line border-b-[0.5px]">
          <TodoCalendar
            todos={todosHidden ? NONE : shown}
            events={events}
            todosHidden={todosHidden}
            date={date}
            view={view}
            query={query}
            now={now}
            onDate={setDate}
            onView={setView}
            onCreate={create}
            onEdit={edit}
          />
          <TodoOverview todos={todos ?? NONE} now={now} choice={choice} onChoose={setChoice} />
        </div>
        <ListHeading count={shown.length} choice={choice} onChoose={setChoice} />
        <TodoTable
          sections={sections}
          sources={sources}
          selectedMailId={selectedMailId}
          now={now}
          loading={todos === undefined}
          filtered={query !== '' || choice.filter !== 'all'}
          onOpen={openSource}
          onEdit={edit}
        />
      </div>
      {!fill && <ResizeHandle pane="todo" label="Resize the calendar" width={width} onResize={setPaneWidth} />}
      {draft && <TodoEditor draft={draft} onClose={() => setDraft(undefined)} />}
    </section>
  )
}
