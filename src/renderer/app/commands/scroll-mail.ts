import { findMailRow } from '../../state/mail-row.ts'
import { useUi } from '../../state/ui.ts'

/** Some lines of the last page stay in view, or the reader's eye would lose its place. */
const PAGE = 0.85

/** The space bar reads on in the open mail, wherever it has nothing else to press. */
export function scrollMail({ key, target, shiftKey, metaKey, ctrlKey, altKey }: KeyboardEvent): boolean {
  const { selectedMailId, checked } = useUi.getState()
  if (key !== ' ' || metaKey || ctrlKey || altKey || selectedMailId === null || checked.ids.size > 0) return false
  const isFree =
    target === document.body || target instanceof HTMLIFrameElement || target === findMailRow(selectedMailId)
  const text = document.querySelector('[data-reader-scroll]')
  if (!isFree || !text) return false
  const covered = Number.parseFloat(getComputedStyle(text).scrollPaddingBottom) || 0
  text.scrollBy({ top: (text.clientHeight - covered) * (shiftKey ? -PAGE : PAGE) })
  return true
}
