import { useUi } from './ui.ts'

/** Closes the reader and gives the keyboard back to the mail's row. */
export function closeMessage(): void {
  const { selectedMailId, selectMail } = useUi.getState()
  if (selectedMailId === null) return
  selectMail(null)
  requestAnimationFrame(() => findRow(selectedMailId)?.focus())
}

/** Compared, not selected by its id: ids hold quotes and backslashes. */
function findRow(mailId: string): HTMLElement | undefined {
  const rows = document.querySelectorAll<HTMLElement>('[data-testid="mail-row"]')
  return Array.from(rows).find((row) => row.dataset.mailId === mailId)
}
