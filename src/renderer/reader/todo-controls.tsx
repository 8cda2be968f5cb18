import { Check, Ellipsis, Trash2, X } from 'lucide-react'
import { deleteTodo, dismissSuggestion, restoreTodo, setTodoDone } from '../insights/todos.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import { FOCUS_RING } from '../kit/styles.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import type { Todo } from '../store/todo.ts'

// The controls of a to-do, wherever one is shown. Users read "schedule".

interface TodoCheckboxProps {
  readonly todo: Todo
  readonly size?: string
}

export function TodoCheckbox({ todo: { id, title, done }, size = 'size-[26px]' }: TodoCheckboxProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a check box of the platform can't be drawn like this.
    <button
      type="button"
      role="checkbox"
      aria-checked={done}
      aria-label={`Mark “${title}” as ${done ? 'not done' : 'done'}`}
      onClick={() => void setTodoDone(id, !done).catch(toastError)}
      className={`grid shrink-0 place-items-center rounded-lg border-[1.5px] transition-colors ${size} ${FOCUS_RING} ${done ? 'border-accent bg-accent text-white' : 'border-faint hover:border-accent'}`}
    >
      {done && <Check aria-hidden size={15} strokeWidth={3} />}
    </button>
  )
}

/** Asks whether the to-do is done, where the program thinks so. */
export function SuggestedDoneBar({ todo: { id, done, suggestedDone } }: { readonly todo: Todo }) {
  if (done || !suggestedDone) return null
  return (
    <div className="flex flex-wrap items-center gap-1.5 text-xs">
      <span className="rounded-full bg-success/12 px-2 py-0.5 font-medium text-success">Suggested Done</span>
      <button
        type="button"
        onClick={() => void setTodoDone(id, true).catch(toastError)}
        className={`rounded-full px-2 py-0.5 font-medium text-accent-ink hover:bg-fill ${FOCUS_RING}`}
      >
        Confirm
      </button>
      <IconButton
        label="Dismiss suggestion"
        className="size-6"
        onClick={() => void dismissSuggestion(id).catch(toastError)}
      >
        <X size={13} />
      </IconButton>
    </div>
  )
}

export function TodoMenu({ todo }: { readonly todo: Todo }) {
  const { id, done } = todo
  return (
    <MenuRoot>
      <MenuTrigger>
        <IconButton label="Schedule options" size="sm">
          <Ellipsis size={17} />
        </IconButton>
      </MenuTrigger>
      <MenuContent>
        <MenuItem icon={<Check size={16} />} onSelect={() => void setTodoDone(id, !done).catch(toastError)}>
          {done ? 'Mark as not done' : 'Mark as done'}
        </MenuItem>
        <MenuItem danger icon={<Trash2 size={16} />} onSelect={() => void discard(todo).catch(toastError)}>
          Delete schedule
        </MenuItem>
      </MenuContent>
    </MenuRoot>
  )
}

/** Without a question, but with a way back: the entry stands right below "Mark as done". */
async function discard(todo: Todo): Promise<void> {
  await deleteTodo(todo.id)
  const run = () => void restoreTodo(todo).catch(toastError)
  useUi.getState().pushToast({ message: 'Schedule deleted', action: { label: 'Undo', run } })
}
