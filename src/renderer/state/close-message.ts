import { findMailRow } from './mail-row.ts'
import { useUi } from './ui.ts'

/** Closes the reader and gives the keyboard back to the mail's row. */
export function closeMessage(): void {
  const { selectedMailId, selectMail } = useUi.getState()
  if (selectedMailId === null) return
  selectMail(null)
  requestAnimationFrame(() => findMailRow(selectedMailId)?.focus())
}
