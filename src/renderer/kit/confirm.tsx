import { AlertDialog } from 'radix-ui'
import { create } from 'zustand'
import { dialogOverlayClass, dialogSheetClass, primaryButton, secondaryButton } from './styles.ts'

interface Question {
  readonly text: string
  readonly confirmLabel: string
  /** What will happen, where the question alone doesn't tell. */
  readonly detail: string | undefined
  readonly answer: (confirmed: boolean) => void
}

const useQuestions = create<{ readonly questions: readonly Question[] }>()(() => ({ questions: [] }))

/**
 * Asks the user before something is done. The window goes on meanwhile: the caller has to look at its state
 * again after the answer.
 */
export function confirmAction(text: string, confirmLabel = 'OK', detail?: string): Promise<boolean> {
  return new Promise((resolve) => {
    const question: Question = {
      text,
      confirmLabel,
      detail,
      answer(confirmed) {
        useQuestions.setState(({ questions }) => ({ questions: questions.filter((each) => each !== question) }))
        resolve(confirmed)
      }
    }
    useQuestions.setState(({ questions }) => ({ questions: [...questions, question] }))
  })
}

/** Mounted once; shows one question after the other. */
export function ConfirmDialog() {
  const question = useQuestions(({ questions }) => questions[0])
  if (!question) return null
  return (
    <AlertDialog.Root open onOpenChange={(open) => open || question.answer(false)}>
      <AlertDialog.Portal>
        <AlertDialog.Overlay className={`${dialogOverlayClass} z-50`} />
        <AlertDialog.Content className={`${dialogSheetClass} wrap-anywhere z-50 w-[min(420px,92vw)] gap-6 p-6`}>
          <AlertDialog.Title className="whitespace-pre-line font-semibold text-base leading-relaxed">
            {question.text}
          </AlertDialog.Title>
          <AlertDialog.Description className={question.detail ? '-mt-4 text-muted' : 'sr-only'}>
            {question.detail ?? question.text}
          </AlertDialog.Description>
          <div className="flex justify-end gap-2">
            <AlertDialog.Cancel className={secondaryButton}>Cancel</AlertDialog.Cancel>
            <AlertDialog.Action className={primaryButton} onClick={() => question.answer(true)}>
              {question.confirmLabel}
            </AlertDialog.Action>
          </div>
        </AlertDialog.Content>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  )
}
