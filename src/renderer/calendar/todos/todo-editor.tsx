/*
 * Shows the dialog that creates a to-do or changes one. The fields start from the draft and then
 * live in local state until the form is submitted, which joins date and time into one timestamp
 * and hands it to addTodo or updateTodo. The dialog closes only when that succeeds. A to-do
 * without a time is stored as midnight and shown again with an empty time field.
 */
import { Mail } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import type { TodoPriority } from '../../../shared/insight.ts'
import { addTodo, updateTodo } from '../../insights/todos.ts'
import { Dialog } from '../../kit/dialog.tsx'
import { Select } from '../../kit/select.tsx'
import { SettingsField } from '../../kit/settings-widgets.tsx'
import { fieldClass, linkButton, primaryButton, quietButton, secondaryButton } from '../../kit/styles.ts'
import { toastError } from '../../state/toast-error.ts'
import type { Todo } from '../../store/todo.ts'
import { clockTime, dateKey } from '../calendar-days.ts'
import { optionsOf } from '../capitalized.ts'
import { openSource } from './open-source.ts'
import { isDateOnly } from './todo-rules.ts'

const MAX_TITLE_CHARS = 500
const PRIORITIES = optionsOf(['low', 'medium', 'high'])
/** A year typed as "27" would be one of antiquity. */
const MIN_DATE = '1970-01-01'
/**
 * Empty strings are how date and time inputs stand for no value. Removing the date sets both, so
 * no time is left without a date.
 */
const NO_DUE = { date: '', time: '' }

/** The to-do to edit, or when a new one is due. */
export interface TodoDraft {
  /**
   * When set, the editor changes this to-do; otherwise it creates one.
   */
  readonly todo?: Todo
  /**
   * A time in milliseconds. It counts only where the to-do has no due time of its own.
   */
  readonly date?: number
}

interface TodoEditorProps {
  readonly draft: TodoDraft
  readonly onClose: () => void
}

export function TodoEditor({ draft: { todo, date }, onClose }: TodoEditorProps) {
  const [title, setTitle] = useState(todo?.title ?? '')
  // Worked out on the first render only: a later draft doesn't reach the fields while the editor
  // stays mounted.
  const [due, setDue] = useState(() => dueFields(todo?.dueAt ?? date))
  const [priority, setPriority] = useState<TodoPriority>(todo?.priority ?? 'medium')
  const [saving, setSaving] = useState(false)
  // The required input accepts a title of blanks, so the trimmed text is tested as well.
  const canSave = !saving && title.trim() !== ''
  const mailId = todo?.mailId

  const save = async (event: FormEvent) => {
    event.preventDefault()
    // While a save runs canSave is false, so a second submit doesn't create the to-do twice.
    if (!canSave) return
    setSaving(true)
    // Text without a zone is read as local time: 2027-01-31 with no time becomes 2027-01-31T00:00,
    // midnight where the user is. With no date the result is NaN, which the next line leaves out.
    const dueAt = new Date(`${due.date}T${due.time || '00:00'}`).getTime()
    const input = { title, priority, ...(due.date !== '' && { dueAt }) }
    try {
      await (todo ? updateTodo(todo.id, input) : addTodo(input))
      // Saving stays on after success, so the buttons remain disabled while the dialog goes away.
      onClose()
    } catch (error) {
      toastError(error)
      // The dialog stays open with what was typed, and the user can try again.
      setSaving(false)
    }
  }

  return (
    <Dialog
      open
      busy={saving}
      onOpenChange={onClose}
      title={todo ? 'Edit schedule' : 'New schedule'}
      description="Give your schedule a place in your day."
      className="w-[min(540px,92vw)]"
    >
      <form onSubmit={(event) => void save(event)} className="flex flex-col gap-4 overflow-y-auto px-7 pb-6">
        <SettingsField label="Schedule">
          <input
            data-first-focus
            required
            dir="auto"
            value={title}
            onChange={({ target }) => setTitle(target.value)}
            maxLength={MAX_TITLE_CHARS}
            placeholder="What needs to get done?"
            className={fieldClass}
          />
        </SettingsField>
        <div className="grid grid-cols-[1.2fr_1fr_1fr] gap-3">
          <SettingsField label="Due date">
            <input
              type="date"
              min={MIN_DATE}
              value={due.date}
              onChange={({ target }) => setDue({ ...due, date: target.value })}
              className={fieldClass}
            />
          </SettingsField>
          <SettingsField label="Due time">
            <input
              type="time"
              disabled={due.date === ''}
              value={due.time}
              onChange={({ target }) => setDue({ ...due, time: target.value })}
              className={fieldClass}
            />
          </SettingsField>
          <SettingsField label="Priority">
            <Select options={PRIORITIES} value={priority} onChange={setPriority} className={fieldClass} />
          </SettingsField>
        </div>
        <p className="text-muted text-xs">
          Leave the date empty to keep this schedule in To Schedule. Schedules with no time appear in the all-day row.
        </p>
        {mailId !== undefined && (
          <button
            type="button"
            onClick={() => {
              // Not awaited: the lookup goes on after the dialog has closed and reports a missing
              // mail by toast. Changes in the fields are not saved on this way out.
              void openSource(mailId)
              onClose()
            }}
            className={`self-start ${linkButton}`}
          >
            <Mail aria-hidden size={15} />
            Open source email
          </button>
        )}
        <div className="flex items-center justify-end gap-2">
          {due.date !== '' && (
            <button type="button" disabled={saving} onClick={() => setDue(NO_DUE)} className={`mr-auto ${quietButton}`}>
              Remove date
            </button>
          )}
          <button type="button" disabled={saving} onClick={onClose} className={secondaryButton}>
            Cancel
          </button>
          <button type="submit" disabled={!canSave} className={primaryButton}>
            {saving ? 'Saving…' : todo ? 'Save changes' : 'Create schedule'}
          </button>
        </div>
      </form>
    </Dialog>
  )
}

/**
 * Splits a timestamp into the texts of the two inputs, the reverse of what save joins.
 */
function dueFields(dueAt: number | undefined): typeof NO_DUE {
  if (dueAt === undefined) return NO_DUE
  // A date-only to-do gets an empty time rather than 00:00, and saving it unchanged gives midnight
  // again.
  return { date: dateKey(dueAt), time: isDateOnly({ dueAt }) ? '' : clockTime(dueAt) }
}
