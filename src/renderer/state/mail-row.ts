/** Selects the rows of the list; each has its mail's id in `data-mail-id`. */
export const MAIL_ROW = '[data-mail-row]'

/** The element of a mail in the list, as long as it is drawn. */
export function findMailRow(mailId: string): HTMLElement | undefined {
  // Compared, not selected by its id: ids hold quotes and backslashes.
  const rows = document.querySelectorAll<HTMLElement>(MAIL_ROW)
  return Array.from(rows).find((row) => row.dataset.mailId === mailId)
}
