/*
 * Takes the instruction for the AI, and turns into a status line with a Stop button while a run is
 * streaming. Text and status both live in the compose store, which is how failAiRun can put the
 * instruction back into the field. Submitting goes to startAiDraft and stopping to cancelAiDraft;
 * the status they leave in the store decides which half is drawn.
 */
import type { Editor } from '@tiptap/core'
import { Square } from 'lucide-react'
import { type FormEvent, type MouseEvent, useCallback } from 'react'
import { MAX_DRAFT_INSTRUCTION_CHARS } from '../../../shared/ai-limits.ts'
import { SparkleIcon } from '../../kit/icons.tsx'
import { pillTinted, smallPrimary } from '../../kit/styles.ts'
import { useCompose } from '../compose-store.ts'
import { startAiDraft } from './ai-draft.ts'
import { cancelAiDraft } from './cancel-ai-draft.ts'

/** Where the AI is told what to write, and stopped. */
export function InstructionField({ editor }: { readonly editor: Editor | null }) {
  const status = useCompose(({ ai }) => ai.status)
  const streaming = status === 'streaming'
  const instruction = useCompose(({ instruction }) => instruction)
  const { setInstruction } = useCompose.getState()
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // The field is emptied in onStart and not here: startAiDraft may return early or open the
    // sign-in first, and until a run starts the instruction has to stay.
    if (!streaming) void startAiDraft(instruction, { onStart: () => setInstruction('') })
  }
  // A browser counts the clicks in `detail`: 1 for a single click, 2 for the second of a double
  // click. A key press on the button gives 0, so Enter and Space stop the run too.
  const stop = ({ detail: clicks }: MouseEvent) => {
    // The second half of a double click on "Generate" lands here.
    if (clicks < 2) cancelAiDraft()
  }
  // "Stop" goes with the run, and would take the focus along.
  const stopButton = useCallback(
    (button: HTMLButtonElement | null) => () => {
      // React calls this returned function when it detaches the button. The focus moves only if
      // Stop had it, and only into an editor that still exists. Without useCallback each redraw
      // would bring a new ref, and its cleanup would pull the focus off Stop in the middle of a
      // run.
      if (button === document.activeElement && editor?.isDestroyed === false) editor.view.focus()
    },
    [editor]
  )
  // The input has no outline of its own, so the border of the whole pill shows the focus for it.
  const look = streaming ? 'bg-accent-soft' : 'bg-fill has-[input:focus]:border-accent'
  return (
    <form
      onSubmit={submit}
      className={`mr-1.5 flex h-10 min-w-0 flex-1 items-center gap-2 rounded-full border border-transparent pr-[3px] pl-3 text-accent-ink transition-colors ${look}`}
    >
      <SparkleIcon size={18} />
      <span role="status" className={streaming ? 'flex-1 font-medium' : 'sr-only'}>
        {streaming && 'Writing…'}
      </span>
      {streaming ? (
        <button type="button" className={pillTinted} onClick={stop} ref={stopButton}>
          <Square aria-hidden size={11} fill="currentColor" />
          Stop
        </button>
      ) : (
        <input
          aria-label="Tell AI what to write"
          placeholder="Write with AI…"
          dir="auto"
          maxLength={MAX_DRAFT_INSTRUCTION_CHARS}
          value={instruction}
          onChange={({ target }) => setInstruction(target.value)}
          className="h-full min-w-0 flex-1 select-text text-ink outline-none placeholder:text-muted"
        />
      )}
      {!streaming && instruction.trim() !== '' && (
        <button type="submit" className={smallPrimary}>
          Generate
        </button>
      )}
    </form>
  )
}
