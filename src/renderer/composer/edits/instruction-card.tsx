import { ChevronLeft } from 'lucide-react'
import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef } from 'react'
import { MAX_TEXT_EDIT_INSTRUCTION_CHARS } from '../../../shared/ai-limits.ts'
import { IconButton } from '../../kit/icon-button.tsx'
import { SparkleIcon } from '../../kit/icons.tsx'
import { pillTinted, smallPrimary } from '../../kit/styles.ts'
import { undoAtOnce } from '../../kit/undo-at-once.ts'
import type { SelectionEdit } from '../../selection/selection-edits.ts'
import { floatingPanel } from '../../selection/toolbar-parts.tsx'

interface SelectionInstructionCardProps {
  readonly instruction: string
  readonly edit: SelectionEdit | null
  readonly onChange: (instruction: string) => void
  readonly onBack: () => void
  readonly onRun: () => void
  readonly onStop: () => void
}

/** Asks how the selected text is to change. */
export function SelectionInstructionCard(props: SelectionInstructionCardProps) {
  const { instruction, edit, onChange, onBack, onRun, onStop } = props
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => field.current?.focus(), [])

  const running = edit?.status === 'running'
  const ready = !running && instruction.trim() !== ''
  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    if (!ready) return
    // The button is about to be disabled, and would drop the focus.
    field.current?.focus()
    onRun()
  }
  const pressKey = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && (event.metaKey || event.ctrlKey) && !event.nativeEvent.isComposing) submit(event)
  }

  return (
    <form
      aria-label="Edit selected text"
      onSubmit={submit}
      className={`grid w-[min(420px,100vw-48px)] gap-2 rounded-2xl px-3 pt-1.5 pb-3 ${floatingPanel}`}
    >
      <div className="flex items-center gap-2">
        <IconButton label="Back" size="sm" className="-mx-1.5" onClick={onBack}>
          <ChevronLeft size={17} />
        </IconButton>
        <SparkleIcon size={16} />
        <h2 className="font-semibold">Edit in your own words</h2>
      </div>
      <textarea
        ref={(element) => {
          field.current = element
          undoAtOnce(element)
        }}
        data-selectable
        rows={3}
        dir="auto"
        aria-label="How should AI change the selected text?"
        placeholder="e.g. Make it warmer and ask for a reply by Friday."
        maxLength={MAX_TEXT_EDIT_INSTRUCTION_CHARS}
        readOnly={running}
        value={instruction}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={pressKey}
        className="select-text resize-none rounded-xl border border-transparent bg-fill px-3 py-2 placeholder:text-muted focus:border-accent focus:outline-hidden"
      />
      {edit?.status === 'failed' && (
        <p role="alert" className="wrap-anywhere text-danger">
          {edit.error}
        </p>
      )}
      <div className="flex items-center gap-2">
        <p className="flex-1 text-muted text-xs">Only the selected text will be replaced.</p>
        {running && (
          <button type="button" className={pillTinted} onClick={onStop}>
            Stop
          </button>
        )}
        <button type="submit" className={smallPrimary} disabled={!ready}>
          {running ? 'Polishing…' : 'Polish'}
        </button>
      </div>
    </form>
  )
}
