/** The element of a mail in the list, as long as it is drawn. */
export function findMailRow(mailId: string): HTMLElement | undefined {
  // Compared, not selected by its id: ids hold quotes and backslashes.
  const rows = document.querySelectorAll<HTMLElement>('[data-testid="mail-row"]')
  return Array.from(rows).find((row) => row.dataset.mailId === mailId)
}
